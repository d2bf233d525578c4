#pragma once

#include <optional>

#include "platform/capture/testing/daemon.h"

namespace secret_store::testing {

// A session bus of its own, which this process uses from now on, with GNOME's keyring. Nobody answers when it asks for
// the password.
class Desktop {
 public:
  Desktop();
  ~Desktop();

  void start_keyring(bool is_open);
  void end_keyring() { keyring_.reset(); }

 private:
  capture::testing::Daemon bus_;
  std::optional<capture::testing::Daemon> keyring_;
};

}
