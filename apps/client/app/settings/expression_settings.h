#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/app.h"
#include "discord/settings_proto/user_settings.h"

// The account's favourite GIFs and emoji, and how often it used which. The service keeps them.
namespace app {

using discord::settings_proto::FavoriteGif, discord::settings_proto::FrecencySettings;

const FrecencySettings* expression_settings(App&);  // null: not here yet
bool expression_settings_loading(App&);
void refresh_expression_settings(App&);  // every two minutes at most; never in the demo

void change_favourite_gif(App&, FavoriteGif, bool add);  // does nothing while another such change is being sent

enum class EmojiUse : uint8_t { Message, Reaction };
void note_emoji_uses(App&, std::vector<std::string> keys, EmojiUse);  // the keys of emoji::emoji_use_keys
void send_emoji_uses(App&, toolkit::Context&);                        // half a minute after the last one; a frame step

}
