#pragma once

#include <optional>
#include <vector>

#include "store/store.h"

// READY contains neither archived threads nor the first messages of posts. Those of the open forum are kept until the
// service has sent them again.
namespace store {

struct KeptPost {
  Channel thread;
  std::optional<Message> first_message;  // none: unknown, or in the post's message list, which stays anyway
};
std::vector<KeptPost> posts_of(const Store&, Snowflake forum);  // none if it is another channel
void put_back_posts(Store&, std::vector<KeptPost>);
bool is_told_of(const Store&, Snowflake post);  // reported in this session; one that was only put back may have gone

}
