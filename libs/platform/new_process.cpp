#include "platform/new_process.h"

#include <cstring>
#include <vector>

#include <spawn.h>
#include <unistd.h>

#include "base/files.h"

namespace platform {
namespace {

// After an update the link still names the old file, which has made room for the new one.
std::string own_program(std::error_code& missing) {
  constexpr std::string_view REPLACED = " (deleted)";
  std::string program = std::filesystem::read_symlink("/proc/self/exe", missing);
  if (program.ends_with(REPLACED)) program.resize(program.size() - REPLACED.size());
  return program;
}

}

Result<void> start_again() {
  // Each ends with a zero.
  std::string arguments = files::read("/proc/self/cmdline").value_or("");
  std::vector<char*> list;
  for (size_t at = 0; at < arguments.size(); at += std::strlen(&arguments[at]) + 1) list.push_back(&arguments[at]);
  list.push_back(nullptr);
  std::error_code missing;
  const std::string program = own_program(missing);
  pid_t child = 0;
  const int problem =
      missing ? missing.value() : posix_spawn(&child, program.c_str(), nullptr, nullptr, list.data(), environ);
  if (problem) return std::unexpected(base::Error{std::strerror(problem)});
  return {};
}

}
