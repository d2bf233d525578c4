#pragma once

#include <string>

#include <sys/types.h>

#include "base/result.h"

// A helper program of ours, installed beside the client. They talk over the helper's standard input, which is a socket.
// It inherits no other open file.
namespace platform {

struct HelperProcess {
  pid_t id = 0;
  int socket = -1;  // our end
};

enum class HelperKind : uint8_t {
  Desktop,   // has the client's environment; the socket is a stream of bytes
  Detached,  // has no environment or output, and its own process group; the socket carries messages
};

Result<HelperProcess> start_helper(const std::string& name, HelperKind);

}
