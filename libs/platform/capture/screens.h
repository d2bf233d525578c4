#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "platform/capture/stream.h"

// The displays and windows of an X11 desktop. Each function may wait, on a connection of its own.
namespace capture {

struct Screen {
  bool is_window = false;
  uint32_t id = 0;  // never 0
  std::string name;
};

Result<std::vector<Screen>> list_screens();  // displays first; at most 64

// A window is captured as a whole, even if others cover it. While it is minimised, there are no pictures.
Result<std::unique_ptr<Stream>> open_screen(const Screen&, bool with_pointer);

}
