#pragma once

#include <string>

#include "platform/capture/testing/daemon.h"

namespace capture::testing {

// An invisible X server for this process (its DISPLAY).
class XServer {
 public:
  explicit XServer(const std::string& options = "");
  XServer(const XServer&) = delete;
  ~XServer();

 private:
  Daemon server_;
};

}
