#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "drawcore/textures.h"
#include "toolkit/images.h"
#include "voice/call/engine.h"

// Moving pictures as textures. Asking for a new picture uploads it, so ask only for what is seen.
namespace golive {

struct FrameTexture {
  drawcore::OwnedTexture texture;
  uint64_t number = 0;  // of the picture in it
};

// Without a picture, or with an empty one, the texture keeps the last one. None: there never was one.
std::optional<toolkit::Texture> upload_frame_texture(toolkit::Context&, FrameTexture&, const char* name,
                                                     const std::optional<voice::Picture>&);
std::optional<toolkit::Texture> texture_in(const FrameTexture&);

// Returns what the engine calls at each new picture. It requests a frame only if await_picture() was called since the
// last one, so that video which nobody sees doesn't keep the window busy.
voice::Redraw picture_redraw(app::App&);
void await_picture(app::App&);

// Also calls await_picture().
std::optional<toolkit::Texture> feed_texture(app::App&, voice::VideoFeed*, FrameTexture&, const char* name);

}
