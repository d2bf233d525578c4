#include "net/connection.h"

#include <optional>

#include <boost/asio/as_tuple.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/posix/stream_descriptor.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <sys/socket.h>
#include <unistd.h>

#include "net/curl_transfer.h"
#include "net/libcurl.h"
#include "net/loop.h"
#include "net/manual_loop.h"

namespace asio = boost::asio;
using asio::ip::tcp;
using Readiness = asio::posix::descriptor_base;

namespace net {

// Reads and writes as much as possible without waiting. The descriptor reports when to try again.
class ByteStream {
 public:
  enum class Outcome : uint8_t { Done, Later, Ended };
  struct Attempt {
    Outcome outcome;
    size_t count = 0;
  };

  // Takes over the descriptor.
  explicit ByteStream(int descriptor) : ready_(loop_context(), descriptor) {}
  virtual ~ByteStream() = default;
  virtual Attempt try_read(char* to, size_t room) = 0;
  virtual Attempt try_write(std::string_view) = 0;

  bool is_open() const { return ready_.is_open(); }

  void close() {
    if (!is_open()) return;
    ::shutdown(ready_.native_handle(), SHUT_RDWR);
    boost::system::error_code ignored;  // it is closed either way
    ready_.close(ignored);
  }

  Task<> wait(Readiness::wait_type type) { co_await ready_.async_wait(type, asio::as_tuple(asio::use_awaitable)); }

 protected:
  int descriptor() { return ready_.native_handle(); }

 private:
  asio::posix::stream_descriptor ready_;
};

namespace {

class SocketStream : public ByteStream {
 public:
  using ByteStream::ByteStream;

  Attempt try_read(char* to, size_t room) override { return told(::recv(descriptor(), to, room, MSG_DONTWAIT)); }
  Attempt try_write(std::string_view bytes) override {
    return told(::send(descriptor(), bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL));
  }

 private:
  static Attempt told(ssize_t count) {
    if (count > 0) return {Outcome::Done, size_t(count)};
    return {count < 0 && (errno == EAGAIN || errno == EINTR) ? Outcome::Later : Outcome::Ended};
  }
};

// libcurl has made the connection, with proxy and encryption, and keeps its socket.
class CurlStream : public ByteStream {
 public:
  CurlStream(int descriptor, std::unique_ptr<CurlTransfer> transfer)
      : ByteStream(descriptor), transfer_(std::move(transfer)) {}

  Attempt try_read(char* to, size_t room) override {
    size_t count = 0;
    return told(curl().easy_recv(transfer_->handle(), to, room, &count), count);
  }
  Attempt try_write(std::string_view bytes) override {
    size_t count = 0;
    return told(curl().easy_send(transfer_->handle(), bytes.data(), bytes.size(), &count), count);
  }

 private:
  static Attempt told(CURLcode code, size_t count) {
    if (code == CURLE_AGAIN) return {Outcome::Later};
    return {code == CURLE_OK && count > 0 ? Outcome::Done : Outcome::Ended, count};
  }

  std::unique_ptr<CurlTransfer> transfer_;
};

Task<bool> read_some(std::shared_ptr<ByteStream> stream, std::string& to) {
  constexpr size_t ROOM = 64 * 1024;
  const size_t before = to.size();
  while (stream->is_open()) {
    to.resize(before + ROOM);
    const auto [outcome, count] = stream->try_read(to.data() + before, ROOM);
    to.resize(before + count);
    if (outcome == ByteStream::Outcome::Done) co_return true;
    if (outcome == ByteStream::Outcome::Ended) break;
    co_await stream->wait(Readiness::wait_read);
  }
  co_return false;
}

Task<bool> write_all(std::shared_ptr<ByteStream> stream, std::string bytes) {
  std::string_view left = bytes;
  while (!left.empty()) {
    if (!stream->is_open()) co_return false;
    const auto [outcome, count] = stream->try_write(left);
    left.remove_prefix(count);
    if (outcome == ByteStream::Outcome::Ended) co_return false;
    if (outcome == ByteStream::Outcome::Later) co_await stream->wait(Readiness::wait_write);
  }
  co_return true;
}

}

Task<bool> Connection::read(std::string& to) const {
  return read_some(stream_, to);
}

Task<bool> Connection::write(std::string bytes) const {
  return write_all(stream_, std::move(bytes));
}

void Connection::close() const {
  stream_->close();
}

Task<Result<Connection>> connect(std::string url) {
  if (const StandIn* stand_in = loop_stand_in()) {
    const auto [ours, theirs] = connection_pair();
    spawn(stand_in->serve(theirs));
    co_return ours;
  }
  if (const auto loaded = load_curl(); !loaded) co_return std::unexpected(loaded.error());
  // Needs a loop of its own. In a shared one, libcurl would close this connection as an idle one.
  auto transfer = std::make_unique<CurlTransfer>(make_curl_loop());
  CURL* const easy = transfer->handle();
  set_connection(easy, url);
  curl().easy_setopt(easy, CURLOPT_CONNECT_ONLY, 1L);
  curl().easy_setopt(easy, CURLOPT_HTTPPROXYTUNNEL, 1L);
  curl().easy_setopt(easy, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
  const int code = co_await transfer->run();
  if (code != CURLE_OK) co_return std::unexpected(base::Error{transfer->cause(code)});
  curl_socket_t socket = CURL_SOCKET_BAD;
  curl().easy_getinfo(easy, CURLINFO_ACTIVESOCKET, &socket);
  const int own = socket == CURL_SOCKET_BAD ? -1 : ::dup(socket);
  if (own < 0) co_return std::unexpected(base::Error{"the connection is gone again"});
  Connection connection;
  connection.stream_ = std::make_shared<CurlStream>(own, std::move(transfer));
  co_return connection;
}

Connection adopt_socket(int descriptor) {
  Connection connection;
  connection.stream_ = std::make_shared<SocketStream>(descriptor);
  return connection;
}

std::pair<Connection, Connection> connection_pair() {
  int ends[2] = {-1, -1};
  if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
    throw std::system_error(errno, std::generic_category(), "socketpair");
  return {adopt_socket(ends[0]), adopt_socket(ends[1])};
}

struct ListenerState {
  tcp::acceptor acceptor{loop_context()};
};

Listener::Listener(uint16_t port) : state_(std::make_shared<ListenerState>()) {
  const tcp::endpoint place(asio::ip::address_v4::loopback(), port);
  boost::system::error_code taken;
  state_->acceptor.open(place.protocol());
  state_->acceptor.set_option(tcp::acceptor::reuse_address(true));
  state_->acceptor.bind(place, taken);
  if (!taken) state_->acceptor.listen();
}

uint16_t Listener::port() const {
  return state_->acceptor.local_endpoint().port();
}

Task<Connection> Listener::accept() const {
  constexpr auto accept = [](std::shared_ptr<ListenerState> state) -> Task<Connection> {
    tcp::socket socket = co_await state->acceptor.async_accept(asio::use_awaitable);
    socket.set_option(tcp::no_delay(true));
    co_return adopt_socket(socket.release());
  };
  return accept(state_);
}

}
