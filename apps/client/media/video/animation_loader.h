#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "toolkit/images.h"

namespace decoding {
class Helper;
struct File;
}

// Moving pictures: GIF, APNG, WebP. A screen asks which frame to show now, and passes that frame's address to a picture
// widget.
namespace video {

enum class TimeMode : uint8_t {
  Once,   // the last frame stays
  Loop,   // by the caller's own time
  Clock,  // by the interface's time, in step with all others
};

// The address of the frame to show now. None: show a still picture, since the animation isn't loaded yet. Requests the
// redraw for the next frame by itself.
std::optional<std::string> current_frame(toolkit::Context&, std::string_view address, bool animate,
                                         uint64_t milliseconds = 0, TimeMode = TimeMode::Clock);

bool is_started(std::string_view address);  // it was at least asked for
bool has_failed(std::string_view address);

class VideoLoader : public toolkit::ImageLoader {
 public:
  // `drop_bytes`: the file isn't needed any more once its frames are decoded.
  VideoLoader(std::shared_ptr<decoding::Helper>, std::function<void(std::string_view source)> drop_bytes);
  ~VideoLoader() override;

  // Puts a frame into the textures that show its animation. False: none does.
  using ShowFrame = std::function<bool(toolkit::Context&, std::string_view frame_address)>;
  void show_frames_with(ShowFrame);

  std::optional<std::string> current_frame(toolkit::Context&, std::string_view address, bool animate,
                                           uint64_t milliseconds, TimeMode);
  bool is_started(std::string_view address) const;
  bool has_failed(std::string_view address) const;

  toolkit::ImageLoad load(toolkit::Context&, std::string_view address, toolkit::SizeHint) override;
  std::string_view id() const override { return "talverno::video::VideoLoader"; }
  void forget(std::string_view address) override;
  void forget_all() override;
  size_t byte_size() const override;

  void sweep();  // cuts animations that nobody watches down to their first frame

 private:
  struct State;
  void decode(toolkit::Context&, const std::string& key, decoding::File);
  void reload(toolkit::Context&, const std::string& key);

  std::shared_ptr<State> state_;
  std::shared_ptr<decoding::Helper> helper_;
};

void answer_with(std::shared_ptr<VideoLoader>);  // the loader behind the functions above; null: none

}
