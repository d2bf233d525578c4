#include "platform/new_process.h"

#include <cstring>
#include <vector>

#include <spawn.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/child_process.h"
#include "platform/installation.h"
#include "platform/product.h"

namespace platform {

Result<void> start_again() {
  // Each argument ends with a zero.
  std::string arguments = files::read("/proc/self/cmdline").value_or("");
  std::vector<char*> list;
  for (size_t at = 0; at < arguments.size(); at += std::strlen(&arguments[at]) + 1) list.push_back(&arguments[at]);
  list.push_back(nullptr);
  // After an update, the installation's link leads to the new version.
  const auto installed_in = installation::own_folder();
  const std::string program = installed_in ? *installed_in / product::PROGRAM : installation::own_program();
  const auto trial = run_program({program, "--check"}, std::chrono::seconds(30));
  if (!trial || *trial != 0) return std::unexpected(base::Error{program + " doesn't start"});
  pid_t child = 0;
  const int problem = posix_spawn(&child, program.c_str(), nullptr, nullptr, list.data(), environ);
  if (problem) return std::unexpected(base::Error{std::strerror(problem)});
  return {};
}

}
