#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/requests.h"

// A post, a thread, a poll or an event: each request makes another one. When the answer is lost, it may be there all
// the same, and whoever is told of a failure makes it a second time. So it is looked for among what the gateway tells
// of.
namespace app {

struct Created {
  discord::model::Snowflake id;
  std::string name;
};
using ListCreated = std::function<std::vector<Created>(App&)>;

// After a lost answer a new one of that name counts as made. Of the answer only the "id" is there then.
void create(App&, const routes::Call&, std::string name, ListCreated, Answered);
Answered for_creation(App&, std::string name, ListCreated, Answered);  // the callback of another way to ask

// For what was begun and nobody has heard of since: the newest one when it was sent, and what has come after that.
// None: it isn't known yet, or was never made.
discord::model::Snowflake newest_created(App&, const ListCreated&);
std::optional<discord::model::Snowflake> find_created(App&, const ListCreated&, std::string_view name,
                                                      discord::model::Snowflake newest_before);

// My own threads and posts there, and the one that an answer tells of; none: it has gone again.
ListCreated threads_in(discord::model::Snowflake channel);
std::optional<discord::model::Snowflake> take_thread(App&, const json::Value& answer, AsOf);

}
