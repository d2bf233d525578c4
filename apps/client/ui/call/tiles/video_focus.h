#pragma once

#include <optional>

#include "calls/golive/golive.h"
#include "ui/widgets/names.h"

// Which picture of a call is shown large: a watched stream, or a participant's video in the spotlight.
namespace ui::call {

bool channel_has_video(App&, Snowflake channel);  // a camera or a stream, whether or not the user is in that call

const golive::WatchedStream* focused_stream(App&);  // the chosen one, else the first; null: none is watched
const golive::WatchedStream* focused_stream_in(App&, Snowflake channel);

std::optional<Snowflake> spotlighted_user(App&);  // forgets one whose video has ended
std::optional<Texture> spotlight_texture(App&, Snowflake user, Vec2 box);
void toggle_spotlight(App&, Snowflake user);

// Neither uploads anything.
bool has_picture(const golive::WatchedStream&);
bool own_stream_has_picture(App&);

}
