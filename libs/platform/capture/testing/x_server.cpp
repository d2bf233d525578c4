#include "platform/capture/testing/x_server.h"

#include <cstdlib>

namespace capture::testing {

// The display's number is that of the process; tools/x_server says why.
XServer::XServer(const std::string& options) : server_("Xvfb :$$ -displayfd 1 -nolisten tcp -noreset " + options) {
  setenv("DISPLAY", (":" + server_.read_line()).c_str(), 1);
}

XServer::~XServer() {
  unsetenv("DISPLAY");
}

}
