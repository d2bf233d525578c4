#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "toolkit/types.h"

namespace toolkit {
class Context;
}
namespace discord::model {
struct Snowflake;
struct User;
struct Guild;
struct Channel;
}

// Chooses the address from which to load a picture: in the right size, moving or still.
namespace media {

// For an animation: the frame to show now or, if nothing may move, its first picture. Any other address is returned
// unchanged.
std::string still_image_url(std::string_view address);

// The frame of an animation to show now. None: the animation isn't loaded yet, or nothing may move.
std::optional<std::string> moving_frame(std::string_view address);

std::string guild_icon_url(const discord::model::Guild&, uint32_t size);    // empty: the guild has none
std::string group_icon_url(const discord::model::Channel&, uint32_t size);  // empty: the group has none

// Asks for WebP, since the service has some emoji in no other format.
std::string custom_emoji_url(discord::model::Snowflake id, bool animated, uint32_t size);

struct StickerSize {
  float width = 160;  // in points
  float pixels_per_point = 1;
};
std::string sticker_url(discord::model::Snowflake id, uint8_t format, StickerSize,
                        bool moving);  // empty: not loaded yet

std::optional<std::string> avatar_decoration_url(const discord::model::User&, bool animate);

std::string role_icon_url(discord::model::Snowflake role, std::string_view icon, uint32_t size);
std::string with_size_param(std::string_view address, uint32_t size);
std::string profile_effect_uri(std::string_view address, float width);  // says how wide the effect is drawn

// The still picture of `preferred` once it is loaded; until then, `fallback`.
std::string still_url_when_ready(toolkit::Context&, std::optional<std::string_view> preferred,
                                 std::string_view fallback, toolkit::Vec2 size);

// What may move in this frame; the setting for reduced motion stops all of it.
struct Motion {
  bool images = true;
  bool emoji = true;
};
void set_motion(Motion);

// Asks the loader of animations for the frame to show now; none: it has none yet.
using CurrentFrame = std::function<std::optional<std::string>(std::string_view address)>;
void play_animations(CurrentFrame);

}
