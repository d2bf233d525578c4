#pragma once

#include <string>

#include "platform/capture/testing/daemon.h"

namespace capture::testing {

// A screen that nobody sees, as this process's DISPLAY.
class XServer {
 public:
  explicit XServer(const std::string& options = "");
  XServer(const XServer&) = delete;
  ~XServer();

 private:
  Daemon server_;
};

}
