#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "store/store.h"

namespace app {

using discord::model::Snowflake, discord::model::User;

// "@pebble" and "#general" as typed become what the service calls a mention, but not inside code.
std::string resolve_mentions(const store::Store&, Snowflake channel, std::string text);

struct MentionedUser {
  const User* user = nullptr;
  std::string_view nickname;  // empty: none
};

// The people who can be mentioned there, each once, the latest writers first. Good until the store changes.
std::vector<MentionedUser> mention_users(const store::Store&, Snowflake channel);

std::string user_handle(const User&);  // "pebble", or "pebble#0420" for a name of the old kind

}
