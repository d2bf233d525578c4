#include "net/curl_transfer.h"

#include <unordered_map>

#include <boost/asio/as_tuple.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/posix/stream_descriptor.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <netinet/tcp.h>

#include "base/text/url.h"
#include "net/libcurl.h"
#include "net/loop.h"
#include "net/strangers.h"

namespace asio = boost::asio;
using boost::system::error_code;

namespace net {

struct CurlTransfer::State {
  asio::steady_timer done{loop_context(), asio::steady_timer::time_point::max()};
  std::optional<CURLcode> result;
  char cause[CURL_ERROR_SIZE] = "";
  bool started = false;
};

class CurlLoop : public std::enable_shared_from_this<CurlLoop> {
 public:
  CurlLoop();
  ~CurlLoop() { curl().multi_cleanup(multi_); }

  void start(CURL* easy) { curl().multi_add_handle(multi_, easy); }
  void end(CURL* easy) { curl().multi_remove_handle(multi_, easy); }

 private:
  // libcurl owns the descriptor and closes it, so this only releases it.
  struct Socket {
    explicit Socket(int socket) : descriptor(loop_context(), socket) {}
    ~Socket() {
      if (descriptor.is_open()) descriptor.release();
    }
    asio::posix::stream_descriptor descriptor;
    int wanted = 0;
    bool reading = false, writing = false;
  };

  static int socket_changed(CURL*, curl_socket_t, int what, void* self, void*);
  static int timer_changed(CURLM*, long milliseconds, void* self);

  void arm(const std::shared_ptr<Socket>&, int number);
  void wait(const std::shared_ptr<Socket>&, int number, int event, bool Socket::* busy,
            asio::posix::descriptor_base::wait_type);
  void step(int socket, int event);

  CURLM* multi_ = nullptr;
  asio::steady_timer timer_{loop_context()};
  std::unordered_map<int, std::shared_ptr<Socket>> sockets_;
};

CurlLoop::CurlLoop() {
  multi_ = curl().multi_init();
  constexpr long MOST_CONNECTIONS = 16;  // to one host; others wait for a free one
  curl().multi_setopt(multi_, CURLMOPT_MAX_HOST_CONNECTIONS, MOST_CONNECTIONS);
  curl().multi_setopt(multi_, CURLMOPT_PIPELINING, CURLPIPE_MULTIPLEX);
  curl().multi_setopt(multi_, CURLMOPT_SOCKETDATA, this);
  curl().multi_setopt(multi_, CURLMOPT_TIMERDATA, this);
  curl().multi_setopt(multi_, CURLMOPT_SOCKETFUNCTION, socket_changed);
  curl().multi_setopt(multi_, CURLMOPT_TIMERFUNCTION, timer_changed);
}

int CurlLoop::socket_changed(CURL*, curl_socket_t number, int what, void* self, void*) {
  auto& loop = *static_cast<CurlLoop*>(self);
  if (what == CURL_POLL_REMOVE) {
    if (const auto found = loop.sockets_.find(number); found != loop.sockets_.end()) {
      found->second->wanted = 0;
      found->second->descriptor.release();
      loop.sockets_.erase(found);
    }
    return 0;
  }
  auto& socket = loop.sockets_[number];
  if (!socket) socket = std::make_shared<Socket>(number);
  socket->wanted = what;
  loop.arm(socket, number);
  return 0;
}

void CurlLoop::arm(const std::shared_ptr<Socket>& socket, int number) {
  using Descriptor = asio::posix::descriptor_base;
  if (socket->wanted & CURL_POLL_IN) wait(socket, number, CURL_CSELECT_IN, &Socket::reading, Descriptor::wait_read);
  if (socket->wanted & CURL_POLL_OUT) wait(socket, number, CURL_CSELECT_OUT, &Socket::writing, Descriptor::wait_write);
}

void CurlLoop::wait(const std::shared_ptr<Socket>& socket, int number, int event, bool Socket::* busy,
                    asio::posix::descriptor_base::wait_type type) {
  if (std::exchange((*socket).*busy, true)) return;
  socket->descriptor.async_wait(type, [loop = weak_from_this(), socket, number, event, busy](error_code error) {
    (*socket).*busy = false;
    const auto self = loop.lock();
    if (error || !self || socket->wanted == 0) return;
    self->step(number, event);
    if (socket->wanted != 0) self->arm(socket, number);
  });
}

// A callback of libcurl, which must not call libcurl.
int CurlLoop::timer_changed(CURLM*, long milliseconds, void* self) {
  auto& loop = *static_cast<CurlLoop*>(self);
  if (milliseconds < 0) {
    loop.timer_.cancel();
    return 0;
  }
  loop.timer_.expires_after(std::chrono::milliseconds(milliseconds));
  loop.timer_.async_wait([weak = loop.weak_from_this()](error_code error) {
    const auto self = weak.lock();
    if (!error && self) self->step(CURL_SOCKET_TIMEOUT, 0);
  });
  return 0;
}

void CurlLoop::step(int socket, int event) {
  int count = 0;
  curl().multi_socket_action(multi_, socket, event, &count);
  while (const CURLMsg* message = curl().multi_info_read(multi_, &count)) {
    if (message->msg != CURLMSG_DONE) continue;
    CurlTransfer::State* transfer = nullptr;
    curl().easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
    transfer->result = message->data.result;
    transfer->done.cancel();
  }
}

std::shared_ptr<CurlLoop> make_curl_loop() {
  return std::make_shared<CurlLoop>();
}

CurlTransfer::CurlTransfer(std::shared_ptr<CurlLoop> loop)
    : handle_(curl().easy_init()), loop_(std::move(loop)), state_(std::make_unique<State>()) {
  curl().easy_setopt(handle_, CURLOPT_PRIVATE, state_.get());
  curl().easy_setopt(handle_, CURLOPT_ERRORBUFFER, state_->cause);
}

CurlTransfer::~CurlTransfer() {
  if (state_->started) loop_->end(handle_);
  curl().easy_cleanup(handle_);
}

Task<int> CurlTransfer::run() {
  state_->started = true;
  loop_->start(handle_);
  while (!state_->result) co_await state_->done.async_wait(asio::as_tuple(asio::use_awaitable));
  co_return *state_->result;
}

const char* CurlTransfer::cause(int code) const {
  if (code == CURLE_ABORTED_BY_CALLBACK) return RUN_BY_STRANGER;
  // libcurl wanted to send the body a second time, which must not happen.
  if (code == CURLE_SEND_FAIL_REWIND) return "the connection was cut";
  return *state_->cause ? state_->cause : curl().easy_strerror(CURLcode(code));
}

// Called by libcurl before anything is sent. Checks each connection once.
static int refuse_strangers(void* easy, char* there, char* here, int port, int) {
  long opened = 0;
  curl().easy_getinfo(easy, CURLINFO_NUM_CONNECTS, &opened);
  const std::string_view ip(there);
  const bool is_this_machine = ip == here || ip.starts_with("127.");
  return opened && is_this_machine && is_refused(ip, port) ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
}

// On a slow line, the kernel would take megabytes in advance. Then nothing moves for long, as if the connection were
// dead.
static int keep_little_unsent(void*, curl_socket_t socket, curlsocktype) {
  constexpr int MOST_UNSENT = 128 << 10;
  setsockopt(socket, IPPROTO_TCP, TCP_NOTSENT_LOWAT, &MOST_UNSENT, sizeof MOST_UNSENT);
  return CURL_SOCKOPT_OK;
}

void set_connection(void* easy, const std::string& url) {
  constexpr long CONNECTING_MS = 10'000;
  curl().easy_setopt(easy, CURLOPT_URL, url.c_str());
  curl().easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
  curl().easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  curl().easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);  // don't wait for a name server when this is freed
  curl().easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS, CONNECTING_MS);
  curl().easy_setopt(easy, CURLOPT_TCP_KEEPALIVE, 1L);
  curl().easy_setopt(easy, CURLOPT_SOCKOPTFUNCTION, keep_little_unsent);
  curl().easy_setopt(easy, CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
  // Many other programs also take their certificates from there.
  if (const char* certificates = std::getenv("SSL_CERT_FILE")) curl().easy_setopt(easy, CURLOPT_CAINFO, certificates);
  const auto parsed = text::parse_url(url);
  if (parsed && text::is_loopback(parsed->host.value_or(""))) curl().easy_setopt(easy, CURLOPT_NOPROXY, "*");
  if (!parsed || parsed->scheme != "http") return;  // with https, the certificate proves whose server it is
  curl().easy_setopt(easy, CURLOPT_PREREQFUNCTION, refuse_strangers);
  curl().easy_setopt(easy, CURLOPT_PREREQDATA, easy);
}

}
