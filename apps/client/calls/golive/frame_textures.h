#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "drawcore/textures.h"
#include "toolkit/images.h"
#include "voice/call/engine.h"

// Moving pictures as textures. A picture is uploaded when it is asked for and new, so ask only for what is seen.
namespace golive {

struct FrameTexture {
  drawcore::OwnedTexture texture;
  uint64_t number = 0;  // of the picture in it
};

// Without a picture, or with an empty one, the texture keeps the picture before. None: there never was one.
std::optional<toolkit::Texture> upload_frame_texture(toolkit::Context&, FrameTexture&, const char* name,
                                                     const std::optional<voice::Picture>&);
std::optional<toolkit::Texture> texture_in(const FrameTexture&);

// For the engine to call at each new picture. It asks for a frame only if one has awaited a picture since, so that
// video which nobody sees doesn't keep the window busy.
voice::Redraw picture_redraw(app::App&);
void await_picture(app::App&);

std::optional<toolkit::Texture> feed_texture(app::App&, voice::VideoFeed*, FrameTexture&, const char* name);  // awaits

}
