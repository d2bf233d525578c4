#include "platform/web_view.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <thread>
#include <utility>

#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/module.h"
#include "base/text/url.h"
#include "platform/web_view_lines.h"

namespace platform {
namespace {

constexpr char HELPER[] = "talverno-web-view";

Result<pid_t> spawn(std::string program, int input) {
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
  posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
  char* const arguments[] = {program.data(), nullptr};
  pid_t child = 0;
  const int problem = posix_spawn(&child, arguments[0], &files, nullptr, arguments, environ);
  posix_spawn_file_actions_destroy(&files);
  if (problem) return std::unexpected(base::Error{std::strerror(problem)});
  return child;
}

class HelperView : public WebView {
 public:
  HelperView(pid_t helper, int socket, const WebSettings& settings, std::function<void()> wake)
      : helper_(helper), socket_(socket), wake_(std::move(wake)), listener_([this] { listen(); }) {
    send(settings);
  }

  // The helper keeps nothing: cookies are written by the engine's network process, which ends in order after it.
  ~HelperView() override {
    is_dropped_ = true;
    kill(helper_, SIGKILL);
    shutdown(socket_, SHUT_RDWR);
    listener_.join();
    close(socket_);
    std::thread([helper = helper_] { waitpid(helper, nullptr, 0); }).detach();
  }

  void place(const std::optional<WebPlace>& place) override { place ? send(*place) : send(web_lines::Hide{}); }
  void load(const WebPage& page) override { send(page); }
  void release_keyboard() override { send(web_lines::ReleaseKeyboard{}); }

  std::vector<WebEvent> take_events() override {
    flush();
    const std::scoped_lock held(lock_);
    return std::exchange(events_, {});
  }

 private:
  void send(const web_lines::Order& order) {
    unsent_ += web_lines::line_of(order);
    flush();
  }

  // What a busy helper doesn't take now goes with the next call.
  void flush() {
    if (unsent_.empty()) return;
    const ssize_t sent = ::send(socket_, unsent_.data(), unsent_.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    if (sent > 0) unsent_.erase(0, size_t(sent));
  }

  void listen() {
    pthread_setname_np(pthread_self(), "talverno-web");
    std::string pending;
    while (const auto line = web_lines::next_line(socket_, pending)) {
      const auto event = web_lines::read_event(*line);
      if (event) offer(*event);
      if (event && event->kind == WebEvent::Ended) return;
    }
    if (!is_dropped_) offer({.kind = WebEvent::Ended, .text = why_helper_ended()});
  }

  // The helper stays unreaped, so that its process id is still ours in the destructor.
  const char* why_helper_ended() const {
    constexpr int LIBRARY_MISSING = 127;  // the dynamic loader's exit code
    siginfo_t end{};
    kill(helper_, SIGKILL);  // it may only have closed its socket
    waitid(P_PID, id_t(helper_), &end, WEXITED | WNOWAIT);
    if (end.si_code == CLD_EXITED && end.si_status == LIBRARY_MISSING)
      return "the browser engine (WebKitGTK 4.1) isn't installed";
    return "the browser engine (WebKitGTK) has stopped";
  }

  void offer(WebEvent event) {
    constexpr size_t MOST_WAITING = 256;
    {
      const std::scoped_lock held(lock_);
      if (events_.size() >= MOST_WAITING && event.kind != WebEvent::Ended) return;
      events_.push_back(std::move(event));
    }
    wake_();
  }

  const pid_t helper_;
  const int socket_;
  const std::function<void()> wake_;
  std::string unsent_;
  std::atomic<bool> is_dropped_ = false;
  std::mutex lock_;
  std::vector<WebEvent> events_;
  std::thread listener_;
};

}

Result<std::unique_ptr<WebView>> open_web_view(const WebSettings& settings, std::function<void()> wake) {
  if (!settings.parent) return std::unexpected(base::Error{"web pages need an X11 window"});
  const auto program = base::file_beside_program(HELPER);
  if (!program) return std::unexpected(base::Error{std::string(HELPER) + " is missing"});
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
    return std::unexpected(base::Error{std::strerror(errno)});
  const auto helper = spawn(*program, ends[1]);
  close(ends[1]);
  if (helper) return std::make_unique<HelperView>(*helper, ends[0], settings, std::move(wake));
  close(ends[0]);
  return std::unexpected(helper.error());
}

bool has_origin(std::string_view address, std::span<const std::string> origins) {
  const auto url = text::parse_url(address);
  if (!url || !url->host || !url->username.empty() || !url->password.empty()) return false;
  return std::ranges::any_of(origins, [found = text::origin(*url)](std::string_view origin) {
    const size_t star = origin.find('*');
    if (star == origin.npos) return found == origin;
    return found.starts_with(origin.substr(0, star)) && found.ends_with(origin.substr(star + 1));
  });
}

}
