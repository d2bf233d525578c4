#pragma once

#include <memory>

#include "base/result.h"
#include "platform/capture/stream.h"

// Under Wayland a program sees no screen but the one that the user grants it in the desktop's own picker.
namespace capture {

// The desktop shows that the screen is being shared for as long as this lasts; it must outlast its streams.
class PickedScreen {
 public:
  virtual ~PickedScreen() = default;

  virtual bool is_window() const = 0;
  virtual Result<std::unique_ptr<Stream>> open() = 0;  // the pointer is in its pictures
};

Result<std::unique_ptr<PickedScreen>> pick_screen();  // waits for the user. Null: they cancelled

}
