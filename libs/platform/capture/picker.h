#pragma once

#include <memory>

#include "base/result.h"
#include "platform/capture/stream.h"

// Under Wayland, a program can only see the screen or window that the user chooses for it in the desktop's own dialog.
namespace capture {

// As long as this exists, the desktop shows that the screen is being shared. It must outlive its streams.
class PickedScreen {
 public:
  virtual ~PickedScreen() = default;

  virtual bool is_window() const = 0;
  virtual Result<std::unique_ptr<Stream>> open() = 0;  // its pictures contain the pointer
};

Result<std::unique_ptr<PickedScreen>> pick_screen();  // waits for the user. Null: they cancelled

}
