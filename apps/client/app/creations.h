#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/requests.h"

// For a post, a thread, a poll or an event: each request makes another one. If the answer is lost, it may have been
// made all the same, and a user who is told of a failure would make it a second time. So it is first looked for among
// those that the gateway has reported.
namespace app {

struct Created {
  discord::model::Snowflake id;
  std::string name;
};
using ListCreated = std::function<std::vector<Created>(App&)>;

// After a lost answer, a new one of that name counts as made. `answered` then gets only its "id".
void create(App&, const routes::Call&, std::string name, ListCreated, Answered);
Answered for_creation(App&, std::string name, ListCreated, Answered);  // for a request that is sent in another way

// For something that was sent and never answered: note the newest one before sending, and later look for a newer one of
// that name. None: it isn't known yet, or was never made.
discord::model::Snowflake newest_created(App&, const ListCreated&);
std::optional<discord::model::Snowflake> find_created(App&, const ListCreated&, std::string_view name,
                                                      discord::model::Snowflake newest_before);

// My own threads and posts there.
ListCreated threads_in(discord::model::Snowflake channel);
// Puts the thread of an answer into the store. None: the thread has gone again.
std::optional<discord::model::Snowflake> take_thread(App&, const json::Value& answer, AsOf);

}
