#pragma once

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "discord/model/account_id.h"

// Where the user was when the program ended; a file for each account.
namespace nav_state {

using discord::model::AccountId, discord::model::Snowflake;

struct NavState {
  std::optional<Snowflake> guild, channel;  // no guild: direct messages, here and below
  std::vector<std::pair<std::optional<Snowflake>, Snowflake>> last_channel;  // by guild
  std::map<Snowflake, bool> collapsed;  // categories that the user closed (true) or opened (false)
  std::vector<std::pair<std::optional<Snowflake>, float>> channel_scroll;  // of the channel list, in points, by guild

  bool operator==(const NavState&) const = default;
};

std::optional<NavState> load(const AccountId&);
void save(const AccountId&, const NavState&);

std::optional<NavState> parse(std::string_view json);
std::string to_text(const NavState&);

}
