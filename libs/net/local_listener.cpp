/*
 * Listens on a Unix socket file and accepts connections from programs of the same user.
 * LocalListener::bind clears away an abandoned file, creates the socket and stores it in a shared
 * state, from which accept_next takes connections. The state removes the file when its last owner
 * is gone.
 */
#include "net/local_listener.h"

#include <cerrno>
#include <cstring>

#include <boost/asio/io_context.hpp>
#include <boost/asio/posix/stream_descriptor.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "net/loop.h"

namespace asio = boost::asio;

namespace net {

struct LocalListenerState {
  ~LocalListenerState() {
    if (!file.empty()) ::unlink(file.c_str());
  }

  asio::posix::stream_descriptor socket{loop_context()};
  std::filesystem::path file;  // set once the file is ours
};

namespace {

constexpr int SOCKET_FLAGS = SOCK_CLOEXEC | SOCK_NONBLOCK;

std::unexpected<base::Error> system_failure() {
  return std::unexpected(base::Error{std::strerror(errno)});
}

const sockaddr* generic(const sockaddr_un& address) {
  return reinterpret_cast<const sockaddr*>(&address);
}

// Whether the file is a socket on which no program listens. Connecting to another kind of file is refused as well, but
// such a file mustn't be removed.
bool is_abandoned(const sockaddr_un& address) {
  struct stat file;
  // lstat doesn't follow links, so a link to a socket isn't taken for one.
  if (::lstat(address.sun_path, &file) != 0 || !S_ISSOCK(file.st_mode)) return false;
  const int probe = ::socket(AF_UNIX, SOCK_STREAM | SOCKET_FLAGS, 0);
  if (probe < 0) return false;
  // Only ECONNREFUSED counts. Any other failure, such as a full queue, may come from a living
  // program.
  const bool is_refused = ::connect(probe, generic(address), sizeof address) != 0 && errno == ECONNREFUSED;
  ::close(probe);
  return is_refused;
}

bool is_own_user(int socket) {
  ucred peer{};
  socklen_t size = sizeof peer;
  return ::getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == ::geteuid();
}

Task<Result<Connection>> accept_next(std::shared_ptr<LocalListenerState> state) {
  while (true) {
    const int accepted = ::accept4(state->socket.native_handle(), nullptr, nullptr, SOCKET_FLAGS);
    if (accepted >= 0) {
      const Connection connection = adopt_socket(accepted);
      if (!is_own_user(accepted)) co_return std::unexpected(base::Error{"the program is another user's"});
      co_return connection;
    }
    // EAGAIN means that nobody is waiting yet. The loop then sleeps until the socket is readable
    // and tries again.
    if (errno != EAGAIN && errno != EINTR) co_return system_failure();
    co_await state->socket.async_wait(asio::posix::descriptor_base::wait_read, asio::use_awaitable);
  }
}

}

Result<LocalListener> LocalListener::bind(const std::filesystem::path& file) {
  sockaddr_un address{.sun_family = AF_UNIX};
  // The terminating zero needs room too: with Linux's 108 bytes, a path may have 107.
  if (file.native().size() >= sizeof address.sun_path) return std::unexpected(base::Error{"the path is too long"});
  std::strcpy(address.sun_path, file.c_str());
  // bind fails if the file exists, even when its program has long ended.
  if (is_abandoned(address)) ::unlink(address.sun_path);

  const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCKET_FLAGS, 0);
  if (socket < 0) return system_failure();
  LocalListener made;
  made.state_ = std::make_shared<LocalListenerState>();
  made.state_->socket.assign(socket);
  // The file gets the socket's mode, so other users never have access.
  if (::fchmod(socket, 0600) != 0 || ::bind(socket, generic(address), sizeof address) != 0) return system_failure();
  // Not earlier: if bind fails because another program listens there, the destructor mustn't
  // remove that program's file.
  made.state_->file = file;
  if (::listen(socket, SOMAXCONN) != 0) return system_failure();
  return made;
}

Task<Result<Connection>> LocalListener::accept() const {
  // The task shares the state, so it may outlast the listener.
  return accept_next(state_);
}

}
