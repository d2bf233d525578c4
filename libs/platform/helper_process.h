#pragma once

#include <string>

#include <sys/types.h>

#include "base/result.h"

// A program of ours that stands beside the client and talks with it over its standard input, which is a socket. It gets
// no other file of ours.
namespace platform {

struct HelperProcess {
  pid_t id = 0;
  int socket = -1;  // our end
};

enum class HelperKind : uint8_t {
  Desktop,   // sees what the client sees; a stream of bytes
  Detached,  // without environment and output, in a process group of its own; messages
};

Result<HelperProcess> start_helper(const std::string& name, HelperKind);

}
