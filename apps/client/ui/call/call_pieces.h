#pragma once

#include <chrono>
#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/shades.h"

// Pieces that several screens of a call share.
namespace ui::call {

inline constexpr Colour LIVE_RED{237, 66, 69, 255};
inline constexpr Shades JOIN_FILL{{76, 181, 155, 255}, {67, 159, 136, 255}};
inline constexpr Shades LEAVE_FILL{{210, 45, 57, 255}, {179, 38, 48, 255}};
inline constexpr Shades WHITE_INK{{255, 255, 255, 255}, {255, 255, 255, 255}};

std::string running_time(Context&, std::chrono::steady_clock::time_point since);  // asks for the next second's frame

const char* camera_tooltip(App&);
const char* share_tooltip(App&);

// `least`, or wider if the translated caption needs it.
Vec2 button_size(Ui&, const Caption&, Vec2 least, float padding = 16);

void paint_centred_line(Ui&, Vec2 center, std::string_view, const FontSpec&, Colour, float max_width);  // with emoji
void paint_user_avatar(App&, Ui&, const Rect&, Snowflake user);  // "?" for somebody unknown
void paint_ringing_rings(Ui&, Vec2 center, float radius);

// How strongly the ring around a speaker shows: it grows from 0 to 1 as the user begins to speak.
float speaking_strength(Context&, Id, bool is_speaking, double fade_seconds);

struct Silence {
  bool muted = false, deafened = false;
  bool by_server = false;
  bool by_self = false;

  const char* icon() const;  // null: they can be heard
};

Silence silence_of(App&, Snowflake channel, Snowflake user);
void tell_incoming_call(const toolkit::Response& place, std::string_view name);  // to screen readers

}
