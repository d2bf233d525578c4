#pragma once

#include <memory>
#include <mutex>

#include "platform/capture/picker.h"

namespace voice::share {

// What the user granted in the desktop's picker. The desktop says "sharing" until its last holder and its last stream
// are gone. Releasing them doesn't wait for the desktop.
class KeptPick : public std::enable_shared_from_this<KeptPick> {
 public:
  explicit KeptPick(std::unique_ptr<capture::PickedScreen> screen) : screen_(std::move(screen)) {}
  ~KeptPick();

  Result<std::unique_ptr<capture::Stream>> open();

 private:
  std::mutex mutex_;
  std::unique_ptr<capture::PickedScreen> screen_;
};

}
