/*
 * Decides which video of a call is the large one, from golive::Streams, which holds the chosen
 * stream, the spotlighted user and whether the grid replaces the stream. Streams are preferred in
 * the order chosen, then first watched; the spotlight is checked again at each question.
 */
#include "ui/call/tiles/video_focus.h"

#include <algorithm>

#include "calls/camera.h"
#include "calls/voice_call.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace ui::call {

bool channel_has_video(App& app, Snowflake channel) {
  const auto& streams = app.state<golive::Streams>();
  // The user's own streams and camera count only for the call he is in; for the others the voice
  // flags in the store decide.
  const bool has_own_video = streams.own || !streams.watched.empty() || app.state<camera::Camera>().feed;
  if (voice_call::is_in(app, channel) && has_own_video) return true;
  return std::ranges::any_of(store::voice_members(app.store(), channel), [&](Snowflake user) {
    const store::VoiceFlags flags = store::voice_state_flags(app.store(), channel, user);
    return flags.streaming || flags.camera;
  });
}

const golive::WatchedStream* focused_stream(App& app) {
  const auto& streams = app.state<golive::Streams>();
  if (streams.watched.empty()) return nullptr;
  const auto* chosen = streams.focused_stream ? golive::find_watched(app, *streams.focused_stream) : nullptr;
  // The pointer leads into the list of watched streams, so use it at once and do not keep it.
  return chosen ? chosen : &streams.watched.front();
}

const golive::WatchedStream* focused_stream_in(App& app, Snowflake channel) {
  const golive::WatchedStream* stream = focused_stream(app);
  // Only the focused stream is compared; another one watched in this channel is not looked for.
  return stream && stream->channel == channel ? stream : nullptr;
}

std::optional<Snowflake> spotlighted_user(App& app) {
  // A reference, so that the reset clears the stored choice and not a copy. The user's own entry
  // also survives on his stream's picture, without a camera.
  auto& user = app.state<golive::Streams>().focused_video;
  if (user && !camera::has_video(app, *user) && !(store::is_me(app.store(), *user) && own_stream_has_picture(app)))
    user.reset();
  return user;
}

std::optional<Texture> spotlight_texture(App& app, Snowflake user, Vec2 box) {
  if (const auto texture = camera::user_video_texture(app, user, box)) return texture;
  return store::is_me(app.store(), user) ? golive::own_texture(app) : std::nullopt;
}

void toggle_spotlight(App& app, Snowflake user) {
  auto& streams = app.state<golive::Streams>();
  if (streams.focused_video == user) return streams.focused_video.reset();
  streams.focused_video = user;
  // Without this a watched stream would keep the large place and hide the spotlight.
  streams.grid_while_watching = true;
}

bool has_picture(const golive::WatchedStream& stream) {
  // A frame waiting in the handle counts even before there is a texture.
  return stream.texture.texture || (stream.handle && stream.handle->latest());
}

bool own_stream_has_picture(App& app) {
  const auto& own = app.state<golive::Streams>().own;
  return own && (own->texture.texture || (own->handle && own->handle->latest()));
}

}
