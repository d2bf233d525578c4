#include "platform/web_view.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>
#include <utility>

#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/text/url.h"
#include "platform/helper_process.h"
#include "platform/web_view_lines.h"

namespace platform {
namespace {

class HelperView : public WebView {
 public:
  HelperView(pid_t helper, int socket, const WebSettings& settings, std::function<void()> wake)
      : helper_(helper), socket_(socket), wake_(std::move(wake)), listener_([this] { listen(); }) {
    send(settings);
  }

  // The helper can be killed, since it has nothing to save: the engine's network process writes the cookies, and ends
  // by itself afterwards.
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

  // Sends what a busy helper doesn't take now with the next call.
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
      return "the browser engine (package libwebkit2gtk-4.1-0) isn't installed";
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
  const auto helper = start_helper("talverno-web-view", HelperKind::Desktop);
  if (!helper) return std::unexpected(helper.error());
  return std::make_unique<HelperView>(helper->id, helper->socket, settings, std::move(wake));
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
