#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "discord/model/channel.h"
#include "discord/model/guild.h"

// How the interface names or shows values of the service. Labels are translated.
namespace format {

std::string_view status_label(std::string_view status);  // "dnd": "Do Not Disturb"

// Why something failed, for the user. The network's own messages are English, and only for the log.
std::string cause(std::string_view error);

std::string channel_label(discord::model::ChannelType, std::string_view name);  // "# general", a category "GENERAL"

enum class GuildBadge : uint8_t { None, Community, BoostedCommunity, Verified };
GuildBadge guild_badge(const discord::model::Guild&);
uint8_t boost_level(const discord::model::Guild&);  // 0 to 3
bool shows_shop(const discord::model::Guild&, bool can_manage_guild);

// How a member came into a server; with an invite, a link in front of its code.
struct JoinMethod {
  bool by_link = false;
  std::string text;
};
JoinMethod join_method(std::string_view invite_code, std::optional<int64_t> source_type);

struct StickerSource {
  bool is_member = false;  // of the sticker's server
  bool is_here = false;    // the sticker's server is open
  bool can_join = false;
};
std::string_view sticker_info(bool has_nitro, StickerSource);

bool looks_like_domain(std::string_view typed);
std::optional<std::string> url_query_value(std::string_view address, std::string_view name);

}
