#pragma once

#include <string_view>

namespace discord::addresses {

// Links to these and to their sub-domains open without a warning.
inline constexpr std::string_view OWN_DOMAINS[] = {
    "discord.com",    "discord.gg",     "discord.gift",      "discord.media", "discord.new",
    "discordapp.com", "discordapp.net", "discordstatus.com", "discord.dev",   "dis.gd"};

}
