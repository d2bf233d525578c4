#pragma once

#include <cstdint>
#include <functional>
#include <future>
#include <optional>
#include <span>
#include <string>

#include "app/app.h"

// Some graphics drivers draw a window without the system's frame out of place. Once for each driver, two small markers
// are painted into the window's corner and read back; if they are in the wrong place, the window gets the system's
// title bar.
namespace diagnostics {

struct Offset {
  int right = 0, down = 0;  // in pixels
  bool operator==(const Offset&) const = default;
};

inline constexpr uint16_t CORNER_WIDTH = 56, CORNER_HEIGHT = 44;  // has room for markers that are off by a title bar
std::optional<Offset> find_markers(std::span<const uint32_t> corner);

class FrameCheck {
 public:
  using Search = std::function<std::optional<Offset>()>;  // runs on a thread of its own

  FrameCheck(app::App&, std::string graphics, Search);
  void step(app::App&, toolkit::Context&);  // at the end of each frame

 private:
  struct Attempt {
    double started = 0;
    uint32_t frames = 0;
    std::future<std::optional<Offset>> answer;
  };
  void take_answer(app::App&, std::optional<Offset>);
  void act_on(app::App&, Offset);

  std::string graphics_;
  Search search_;
  std::optional<double> due_;  // none: finished
  std::optional<Attempt> attempt_;
  int attempts_ = 0;
  bool has_switched_ = false;
};

}
