#pragma once

#include <optional>
#include <vector>

#include "store/store.h"

// READY names neither archived threads nor first messages. Those of a forum that is being read stay until the service
// has told of them anew.
namespace store {

struct KeptPost {
  Channel thread;
  std::optional<Message> first_message;  // none: it isn't known, or lies in a list, which stays by itself
};
std::vector<KeptPost> posts_of(const Store&, Snowflake forum);  // none if it is another channel
void put_back_posts(Store&, std::vector<KeptPost>);
bool is_told_of(const Store&, Snowflake post);  // in this session; one that was only put back may have gone

}
