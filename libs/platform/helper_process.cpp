#include "platform/helper_process.h"

#include <cerrno>
#include <cstring>

#include <fcntl.h>
#include <spawn.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/module.h"

namespace platform {
namespace {

Result<pid_t> spawn(std::string program, int input, bool is_detached) {
  posix_spawn_file_actions_t files;
  posix_spawnattr_t attributes;
  posix_spawn_file_actions_init(&files);
  posix_spawnattr_init(&attributes);
  posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
  if (is_detached) {
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);
    for (const int output : {STDOUT_FILENO, STDERR_FILENO})
      posix_spawn_file_actions_addopen(&files, output, "/dev/null", O_WRONLY, 0);
  }
  posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
  char* const arguments[] = {program.data(), nullptr};
  char* const nothing[] = {nullptr};
  pid_t child = 0;
  const int problem =
      posix_spawn(&child, arguments[0], &files, &attributes, arguments, is_detached ? nothing : environ);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  if (problem) return std::unexpected(base::Error{std::strerror(problem)});
  return child;
}

}

Result<HelperProcess> start_helper(const std::string& name, HelperKind kind) {
  const bool is_detached = kind == HelperKind::Detached;
  const auto program = base::file_beside_program(name);
  if (!program) return std::unexpected(base::Error{name + " is missing"});
  int ends[2];
  if (socketpair(AF_UNIX, (is_detached ? SOCK_SEQPACKET : SOCK_STREAM) | SOCK_CLOEXEC, 0, ends) != 0)
    return std::unexpected(base::Error{std::strerror(errno)});
  const auto helper = spawn(*program, ends[1], is_detached);
  close(ends[1]);
  if (helper) return HelperProcess{*helper, ends[0]};
  close(ends[0]);
  return std::unexpected(helper.error());
}

}
