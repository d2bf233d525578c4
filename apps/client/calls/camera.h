#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "calls/golive/frame_textures.h"

namespace backend::events {
struct CallMedia;
struct Camera;
}

// The user's camera in the call and on trial, and the cameras of the others.
namespace camera {

using app::App;
using discord::model::Snowflake;

struct Camera {
  std::shared_ptr<voice::CameraFeed> feed;  // sent to the call
  bool starting = false;
  bool preview_open = false;  // the dialog that shows the test picture before anything is sent
  golive::FrameTexture texture;
};

struct RemoteCameras {
  std::shared_ptr<voice::RemoteVideoFrames> frames;
  struct Look {
    std::chrono::steady_clock::time_point last, new_picture;
    uint64_t number = 0;           // of the newest picture
    golive::FrameTexture texture;  // empty until a picture is drawn
    toolkit::Vec2 box;             // the largest size in which this frame has shown it
  };
  std::map<Snowflake, Look> looks;
};

bool is_on(App&);          // or starting
void toggle_camera(App&);  // on only in a connected call; off also while it reconnects
void turn_off(App&);       // with the preview, if it isn't on yet
void confirm_preview(App&);
void cancel_preview(App&);
void choose_camera(App&, std::optional<voice::ShareSource>);  // none: the first. Replaces a running camera
void end_with_call(App&);

std::optional<toolkit::Texture> update_self_preview(App&);
std::optional<toolkit::Texture> user_video_texture(App&, Snowflake user, toolkit::Vec2 box);  // also the own user's
bool is_frozen(App&, Snowflake user);  // their camera has shown nothing new for some seconds, though it was looked at
bool has_video(App&, Snowflake user);  // uploads nothing
bool is_too_large(App&, Snowflake user);  // so their camera is never shown

// The test picture goes nowhere. The camera is released in the first frame that doesn't ask for the picture.
void start_camera(App&);  // not while the call has the camera
void stop_camera_test(App&);
bool is_testing(App&);  // or starting to
std::optional<toolkit::Texture> update_test_preview(App&);
const std::optional<std::string>& test_error(App&);  // translated

void refresh_camera_list(App&);
const std::optional<std::vector<voice::ShareSource>>& camera_list(App&);  // none: not listed yet

void update_camera(App&, toolkit::Context&);  // each frame
void camera_changed(App&, backend::events::Camera&&);
void call_media_changed(App&, backend::events::CallMedia&&);

}
