#include "platform/instance.h"

#include <cstring>
#include <mutex>
#include <string>
#include <system_error>
#include <thread>
#include <vector>

#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

extern "C" {  // the header of this C library forgets it
#include <sys/pidfd.h>
}

#include "base/log.h"
#include "platform/folders.h"

namespace instance {
namespace {

constexpr char QUIT[] = "quit", WAIT[] = "wait", STAYS[] = "stay";  // of one length

class Handle {
 public:
  Handle() = default;
  explicit Handle(int number) : number_(number) {}
  Handle(Handle&& other) noexcept { std::swap(number_, other.number_); }
  Handle& operator=(Handle&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  ~Handle() {
    if (number_ >= 0) ::close(number_);
  }
  operator int() const { return number_; }

 private:
  int number_ = -1;
};

std::filesystem::path socket_path() {
  return folders::runtime() / "instance";
}

std::optional<sockaddr_un> address() {
  sockaddr_un address{.sun_family = AF_UNIX};
  const std::string path = socket_path();
  if (path.size() >= sizeof address.sun_path) return {};
  std::strcpy(address.sun_path, path.c_str());
  return address;
}

template <class Call> Handle open_socket(Call call) {
  const auto place = address();
  Handle made(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  if (!place || made < 0 || call(made, reinterpret_cast<const sockaddr*>(&*place), sizeof *place) != 0) return Handle();
  return made;
}

struct Other {
  Handle connection, process;
  int id = 0;
};

// The other end tells who it is through the kernel. While the connection holds, the process handle can't mean a
// newcomer.
std::optional<Other> find() {
  Other other;
  other.connection = open_socket(::connect);
  ucred who{};
  socklen_t size = sizeof who;
  if (other.connection < 0 || getsockopt(other.connection, SOL_SOCKET, SO_PEERCRED, &who, &size) != 0) return {};
  if (who.uid != getuid() || who.pid <= 0 || who.pid == getpid()) return {};
  other.id = who.pid;
  other.process = Handle(pidfd_open(who.pid, 0));
  char nothing;
  const bool gone = recv(other.connection, &nothing, 1, MSG_PEEK | MSG_DONTWAIT) == 0;
  if (other.process < 0 || gone) return {};
  return other;
}

bool has_ended(const Handle& process, std::chrono::milliseconds within) {
  pollfd ended{process, POLLIN, 0};
  return poll(&ended, 1, int(within.count())) == 1;
}

std::string read_word(int connection) {
  char word[sizeof QUIT]{};
  return recv(connection, word, sizeof QUIT - 1, MSG_DONTWAIT) > 0 ? word : "";
}

// Returns once it has ended or had its time. While its user is being asked it has as much as it wants.
bool is_kept_by_user(const Other& other, std::chrono::milliseconds patience) {
  constexpr int FOREVER = -1, NOBODY = -1;
  pollfd both[]{{other.process, POLLIN, 0}, {other.connection, POLLIN, 0}};
  for (int left = int(patience.count()); poll(both, 2, left) > 0 && !both[0].revents;) {
    const std::string word = read_word(other.connection);
    if (word == STAYS) return true;
    if (word == WAIT)
      left = FOREVER;
    else
      both[1].fd = NOBODY;  // it closes its connections just before it ends
  }
  return false;
}

}

struct Running::Listener {
  Handle socket;
  std::thread thread{};
  std::mutex lock{};
  std::vector<Handle> connections{};  // open to the end: that they close tells the other side that this process is gone
};

Running::Running(std::function<void()> asked_to_quit) {
  std::error_code ignored;
  std::filesystem::create_directories(socket_path().parent_path(), ignored);
  ::unlink(socket_path().c_str());
  Handle socket = open_socket(::bind);
  if (socket < 0 || chmod(socket_path().c_str(), 0600) != 0 || listen(socket, 4) != 0) {
    log::warn("talverno::instance", "other clients can't find this one: {}", std::strerror(errno));
    return;
  }
  listener_.reset(new Listener{std::move(socket)});
  listener_->thread = std::thread([&listener = *listener_, quit = std::move(asked_to_quit)] {
    for (int accepted; (accepted = accept4(listener.socket, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
      {
        const std::scoped_lock held(listener.lock);
        listener.connections.emplace_back(accepted);
      }
      pollfd readable{accepted, POLLIN, 0};
      if (poll(&readable, 1, 1000) == 1 && read_word(accepted) == QUIT) quit();
    }
  });
}

void Running::answer(Answer answer) {
  if (!listener_) return;
  const std::string_view word = answer == Answer::Wait ? WAIT : STAYS;
  const std::scoped_lock held(listener_->lock);
  for (const Handle& connection : listener_->connections)
    (void)send(connection, word.data(), word.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
}

Running::~Running() {
  if (!listener_) return;
  ::shutdown(listener_->socket, SHUT_RDWR);
  listener_->thread.join();
}

std::optional<int> running_process() {
  const auto other = find();
  return other ? std::optional(other->id) : std::nullopt;
}

bool close_running(std::chrono::milliseconds patience) {
  const auto other = find();
  if (!other) return true;
  log::info("talverno::instance", "asking the running client to close (pid {})", other->id);
  (void)send(other->connection, QUIT, sizeof QUIT, MSG_NOSIGNAL);
  if (is_kept_by_user(*other, patience)) return false;
  if (has_ended(other->process, std::chrono::milliseconds(0))) return true;
  for (const int force : {SIGTERM, SIGKILL}) {
    log::warn("talverno::instance", "the running client hasn't closed: signal {}", force);
    pidfd_send_signal(other->process, force, nullptr, 0);
    if (has_ended(other->process, patience / 2)) return true;
  }
  return false;
}

}
