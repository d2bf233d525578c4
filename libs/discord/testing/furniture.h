#pragma once

#include "discord/testing/world.h"

// What the test server starts with.
namespace discord::testing {

inline constexpr Snowflake KITCHEN{100}, WORKSHOP{200};  // the guilds "Kitchen Table" and "Workshop"

// In the kitchen.
inline constexpr Snowflake TEXT_CHANNELS{110}, GENERAL{111}, RECIPES{112}, VOICE_CHANNELS{120}, LOUNGE{121};

// In the furnished kitchen: a forum, a channel for moderators alone, and the roles from the highest down.
inline constexpr Snowflake QUESTIONS{113}, PANTRY{114}, MODERATORS{101}, COOKS{102}, GUESTS{103};

// Creates the two guilds with their first channels, and nobody in them.
void lay_out(World&);

// Adds a person to both guilds. The first one owns them.
Person& add_resident(World&, std::string name, std::string password);

// After lay_out. ana owns both guilds; ben is a member without a role. In the kitchen alone cleo is a moderator, dan a
// cook and eve a guest. finn is in no guild. Everybody's password is their name. Each subject adds its share:
// messages, bans, emoji, a webhook, the invite "kitchen".
void furnish(World&);

}
