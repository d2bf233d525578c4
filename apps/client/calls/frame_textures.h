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

// Without a picture, or with an empty one, the one before stays. None: there never was one.
std::optional<toolkit::Texture> upload_frame_texture(toolkit::Context&, FrameTexture&, const char* name,
                                                     const std::optional<voice::Picture>&);

}
