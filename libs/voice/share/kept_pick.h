#pragma once

#include <memory>

#include "platform/capture/picker.h"

namespace voice::share {

// What the user granted in the desktop's picker. The desktop says "sharing" for as long as we hold it, so it goes soon
// after its last stream; not at once, since a stream that moves to another server opens it again.
class KeptPick {
 public:
  explicit KeptPick(std::unique_ptr<capture::PickedScreen>);

  Result<std::unique_ptr<capture::Stream>> open();

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}
