#include "platform/open_address.h"

#include <thread>

#include <spawn.h>
#include <sys/wait.h>

#include "base/log.h"

extern char** environ;

namespace platform {

bool open_address(const std::string& address) {
  // An argument of its own, not a command line. A leading dash would be an option.
  if (address.empty() || address.starts_with('-')) return false;
  const char* const arguments[]{"xdg-open", address.c_str(), nullptr};
  pid_t opener = 0;
  if (posix_spawnp(&opener, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ) != 0) return false;
  // Some browsers keep it waiting until they close.
  std::thread([opener] {
    int status = 0;
    if (waitpid(opener, &status, 0) == opener && status != 0)
      log::warn("talverno::platform", "xdg-open failed: {}", status);
  }).detach();
  return true;
}

}
