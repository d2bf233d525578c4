#include "platform/instance.h"

#include <cstring>
#include <mutex>
#include <string>
#include <system_error>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

extern "C" {  // this C library's header lacks it
#include <sys/pidfd.h>
}

#include "base/log.h"
#include "platform/folders.h"

namespace instance {
namespace {

constexpr char QUIT[] = "quit", WAIT[] = "wait", STAYS[] = "stay", GOES[] = "goes";  // all of the same length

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

// Takes the lock that the running client holds to its end. None: another client has it. If files can't be locked here,
// it counts as free.
std::optional<Handle> take_place() {
  Handle place(::open((folders::runtime() / "instance.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
  if (flock(place, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) return {};
  return place;
}

Handle listen_for_others() {
  ::unlink(socket_path().c_str());
  Handle socket = open_socket(::bind);
  if (socket >= 0 && (chmod(socket_path().c_str(), 0600) != 0 || listen(socket, 4) != 0)) return Handle();
  return socket;
}

struct Other {
  Handle connection, process;
  int id = 0;
};

// The kernel says which process is at the other end. As long as the connection is open, the process handle can't mean a
// new process with the same id.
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

void say(int connection, const char* word) {
  (void)send(connection, word, sizeof QUIT - 1, MSG_NOSIGNAL | MSG_DONTWAIT);
}

std::string read_word(int connection) {
  char word[sizeof QUIT]{};
  return recv(connection, word, sizeof QUIT - 1, MSG_DONTWAIT) > 0 ? word : "";
}

// Returns once the other client has ended or its time is up. While its user is being asked, there is no limit.
bool is_kept_by_user(const Other& other, std::chrono::milliseconds patience) {
  constexpr int FOREVER = -1, NOBODY = -1;
  pollfd both[]{{other.process, POLLIN, 0}, {other.connection, POLLIN, 0}};
  for (int left = int(patience.count()); poll(both, 2, left) > 0 && !both[0].revents;) {
    const std::string word = read_word(other.connection);
    if (word == STAYS) return true;
    left = word == WAIT ? FOREVER : int(patience.count());
    if (word.empty()) both[1].fd = NOBODY;  // it closes its connections just before it ends
  }
  return false;
}

}

struct Running::Listener {
  Handle place, socket;
  std::thread thread{};
  std::mutex lock{};
  std::vector<Handle> connections{};  // open to the end: closing them shows the other side that this process has ended
  bool asks_to_wait = false;          // also sent to clients that connect later

  void listen(const std::function<void()>& asked_to_quit) {
    for (int accepted; (accepted = accept4(socket, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
      {
        const std::scoped_lock held(lock);
        connections.emplace_back(accepted);
        if (asks_to_wait) say(accepted, WAIT);
      }
      pollfd readable{accepted, POLLIN, 0};
      if (poll(&readable, 1, 1000) == 1 && read_word(accepted) == QUIT) asked_to_quit();
    }
  }
};

Result<std::unique_ptr<Running>> Running::take_over(std::function<void()> asked_to_quit,
                                                    std::chrono::milliseconds patience) {
  constexpr std::chrono::milliseconds NEXT_TRY{10};
  std::error_code ignored;
  std::filesystem::create_directories(folders::runtime(), ignored);
  std::optional<Handle> place;
  while (!place) {
    if (!close_running() && running_process()) return {};
    place = take_place();
    if (place) break;
    // Another new client was faster. It will be asked, too, as soon as it listens. Or somebody has deleted its socket.
    std::this_thread::sleep_for(NEXT_TRY);
    if (!running_process() && (patience -= NEXT_TRY).count() <= 0)
      return std::unexpected(base::Error{"another client runs, and can't be reached"});
  }
  std::unique_ptr<Running> running(new Running);
  Handle socket = listen_for_others();
  if (socket < 0) {
    log::warn("talverno::instance", "other clients can't find this one: {}", std::strerror(errno));
    return running;  // keeps no lock, since nobody could ask it to give the place up
  }
  running->listener_.reset(new Listener{std::move(*place), std::move(socket)});
  running->listener_->thread = std::thread(&Listener::listen, running->listener_.get(), std::move(asked_to_quit));
  return running;
}

void Running::answer(Answer answer) {
  constexpr const char* WORDS[]{WAIT, STAYS, GOES};
  if (!listener_) return;
  const std::scoped_lock held(listener_->lock);
  listener_->asks_to_wait = answer == Answer::Wait;
  for (const Handle& connection : listener_->connections) say(connection, WORDS[size_t(answer)]);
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
  say(other->connection, QUIT);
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
