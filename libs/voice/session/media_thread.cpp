#include "voice/session/media_thread.h"

#include <cstring>
#include <exception>
#include <mutex>
#include <utility>
#include <variant>

#include "net/alarm.h"
#include "net/runtime.h"
#include "net/websocket.h"
#include "platform/thread_priority.h"
#include "voice/signaling/endpoint.h"
#include "voice/signaling/socket.h"

namespace voice {

// How other threads reach a connection's thread.
struct Doorbell {
  void ring() {
    if (!is_rung.exchange(true)) rings.push({});
  }

  void stop(std::optional<Failure> why) {
    {
      const std::lock_guard lock(mutex);
      if (is_stopped) return;
      failure = std::move(why);
      is_stopped = true;
    }
    ring();
  }

  net::Queue<std::monostate> rings;
  std::atomic<bool> is_rung = false, is_stopped = false;
  std::mutex mutex;
  std::optional<Failure> failure;  // written once, before is_stopped
};

namespace {

constexpr int MOST_DATAGRAMS_AT_ONCE = 256, MOST_SIGNALS_AT_ONCE = 64;  // a flood must leave time for the ticks
constexpr uint16_t NORMAL_CLOSURE = 1000;  // without it the server would keep our place for a resume

Time now() {
  return Time::clock::now();
}

const char* thread_name(Role role) {
  return role == Role::Call ? "talverno-voice" : role == Role::Stream ? "talverno-stream" : "talverno-watch";
}

// Joins a connection to the event loop and the real sockets. Its tasks keep it alive, and end with the loop.
class Sockets final : public Wires, public std::enable_shared_from_this<Sockets> {
 public:
  Sockets(Role role, std::string url, std::optional<std::string> user_agent, std::shared_ptr<Doorbell> bell)
      : role_(role), url_(std::move(url)), user_agent_(std::move(user_agent)), bell_(std::move(bell)) {}

  net::Task<> serve(Connection::Setup setup, CallStatus& status) {
    connection_ = std::make_unique<Connection>(std::move(setup), *this, status);
    connection_->start(now());
    net::spawn(keep_time(shared_from_this()));
    while (!bell_->is_stopped) {
      connection_->wake(now());
      settle();
      co_await wait_for_bell();
    }

    if (socket_) socket_->close(NORMAL_CLOSURE);
    connection_.reset();
    status.close(bell_->failure);
    while (socket_) co_await wait_for_bell();  // for the server's answer, a second at most
  }

  void open_socket(bool is_resume) override {
    if (socket_) std::exchange(socket_, {})->cut();
    net::spawn(keep_socket(shared_from_this(), ++sockets_opened_, is_resume));
  }

  void send_signal(signaling::Signal signal) override {
    if (socket_) socket_->send(std::move(signal.bytes), signal.is_binary);
  }

  Udp open_udp(const net::UdpAddress& server) override {
    auto udp = net::UdpSocket::bind({.ip = {.is_v6 = server.ip.is_v6}});
    if (!udp) return Udp::NotBound;
    if (!udp->connect(server)) return Udp::NotConnected;
    udp_ = std::move(*udp);
    net::spawn(keep_udp(shared_from_this()));
    return Udp::Open;
  }

  bool send_datagram(std::string_view datagram) override { return udp_->send(datagram); }

  std::function<void()> waker() override {
    return [bell = bell_] { bell->ring(); };
  }

 private:
  net::Task<> wait_for_bell() {
    co_await bell_->rings.pop();
    bell_->is_rung.exchange(false);  // what was written before the ring is visible from here on
  }

  // Called after each event that the connection gets.
  void settle() {
    if (connection_->ended()) return bell_->stop(connection_->ended());
    alarm_.set(connection_->next_due());
  }

  void take_datagrams() {
    for (int count = 0; udp_ && count < MOST_DATAGRAMS_AT_ONCE; ++count) {
      const auto datagram = udp_->take();
      if (!datagram) break;
      connection_->receive_datagram(datagram->bytes, now());
    }
  }

  static net::Task<> keep_time(std::shared_ptr<Sockets> self) {
    while (true) {
      co_await self->alarm_.wait();
      if (self->bell_->is_stopped) co_return;
      self->take_datagrams();
      self->connection_->advance(now());
      self->settle();
    }
  }

  static net::Task<> keep_udp(std::shared_ptr<Sockets> self) {
    while (true) {
      co_await self->udp_->readable();
      if (self->bell_->is_stopped) co_return;
      self->take_datagrams();
      self->settle();
    }
  }

  static net::Task<> keep_socket(std::shared_ptr<Sockets> self, int number, bool is_resume) {
    const auto socket = co_await signaling::connect_with_retry(self->role_, is_resume, self->url_, self->user_agent_);
    if (!socket) self->bell_->stop(socket.error());
    if (self->bell_->is_stopped) co_return;
    self->socket_ = *socket;
    self->connection_->socket_opened(now());

    for (int taken = 1;; ++taken) {
      auto message = co_await socket->receive();
      if (number != self->sockets_opened_) co_return;
      if (!message) co_return self->lose_socket(message.error().code);
      if (!self->bell_->is_stopped) self->take_signal({std::move(message->bytes), message->binary});
      if (taken % MOST_SIGNALS_AT_ONCE == 0) co_await net::sleep(TICK);
    }
  }

  void take_signal(signaling::Signal signal) {
    connection_->receive_signal(signal, now());
    explicit_bzero(signal.bytes.data(), signal.bytes.size());  // one of the signals holds the key
    settle();
  }

  void lose_socket(std::optional<uint16_t> code) {
    socket_.reset();
    if (bell_->is_stopped) return bell_->ring();
    connection_->socket_closed(code);
    settle();
  }

  const Role role_;
  const std::string url_;
  const std::optional<std::string> user_agent_;
  const std::shared_ptr<Doorbell> bell_;
  std::optional<net::WebSocket> socket_;
  int sockets_opened_ = 0;
  std::optional<net::UdpSocket> udp_;
  net::Alarm alarm_;
  std::unique_ptr<Connection> connection_;  // gone soon after the bell says stopped
};

net::Task<> run(MediaThread::Plan& plan, const MediaThread& thread, std::shared_ptr<Doorbell> bell,
                CallStatus& status) {
  const auto endpoint = signaling::parse_voice_endpoint(plan.login.endpoint, plan.server.base_address);
  if (!endpoint) co_return bell->stop(endpoint.error());
  auto tracks = std::exchange(plan.make_tracks, {})(thread);
  if (!tracks) co_return bell->stop(tracks.error());
  if (bell->is_stopped) co_return;
  if (plan.role == Role::Call) thread_priority::raise(thread_priority::Kind::Audio, "media");

  const auto sockets = std::make_shared<Sockets>(plan.role, endpoint->url, plan.server.user_agent, bell);
  co_await sockets->serve(
      {plan.role, std::move(plan.login), endpoint->is_custom_server, plan.signing_key, std::move(*tracks)}, status);
}

}

MediaThread MediaThread::start(const Threads& threads, Plan plan) {
  MediaThread thread;
  const auto bell = thread.bell_ = std::make_shared<Doorbell>();
  const auto status = std::make_shared<CallStatus>(plan.role, std::move(plan.report));
  const char* const name = thread_name(plan.role);

  const bool is_started = threads.start(name, [plan = std::move(plan), thread, bell, status]() mutable {
    try {
      net::run_loop(run(plan, thread, bell, *status));
      bell->stop(Failure{"Media thread stopped unexpectedly"});
    } catch (const std::exception&) {
      bell->stop(Failure{"Media runtime could not start"});
    }
    status->close(bell->failure);
  });
  if (!is_started) {
    bell->stop(Failure{"Media thread could not start"});
    status->close(bell->failure);
  }
  return thread;
}

void MediaThread::stop(std::optional<Failure> failure) const {
  bell_->stop(std::move(failure));
}

bool MediaThread::has_ended() const {
  return bell_->is_stopped;
}

}
