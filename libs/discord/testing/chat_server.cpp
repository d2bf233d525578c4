#include "discord/testing/chat_server.h"

#include <algorithm>
#include <charconv>
#include <functional>
#include <future>
#include <mutex>
#include <thread>

#include <fmt/format.h>

#include "discord/testing/gateway.h"
#include "discord/testing/routes.h"
#include "net/connection.h"
#include "net/runtime.h"

namespace discord::testing {
namespace {

constexpr std::string_view API = "/api/v9", GATEWAY = "/gateway";

struct PathFault {
  std::string prefix;
  Fault fault;
};

// Lets bytes through until the fault begins.
net::Task<> pass_on(net::Connection from, net::Connection to, std::optional<Fault> fault) {
  std::string bytes;
  size_t left = fault ? fault->after : SIZE_MAX;
  while (co_await from.read(bytes)) {
    const size_t whole = std::min(left, bytes.size());
    if (left != SIZE_MAX) left -= whole;
    co_await to.write(bytes.substr(0, whole));
    std::string rest = bytes.substr(whole);
    bytes.clear();
    if (rest.empty()) continue;
    if (fault->kind == Fault::Cut) break;
    if (fault->kind == Fault::Slow)
      for (const char byte : rest) co_await to.write(std::string(1, byte));
    if (fault->kind == Fault::Garble) {
      for (char& byte : rest) byte ^= 0x55;
      co_await to.write(std::move(rest));
    }
  }
  to.close();
}

net::Connection behind(const Fault& fault, net::Connection outside) {
  const auto [inside, relay] = net::connection_pair();
  net::spawn(pass_on(relay, outside, fault));
  net::spawn(pass_on(outside, relay, {}));
  return inside;
}

Answer failure(const Fault& fault) {
  if (fault.kind == Fault::Status) return error(fault.status, "A fault of the test server");
  return {429, to_text(json::object({{"message", "You are being rate limited."}, {"retry_after", fault.seconds}}))};
}

std::string written(const Answer& answer) {
  std::string text = fmt::format(
      "HTTP/1.1 {} -\r\nX-RateLimit-Bucket: all\r\nX-RateLimit-Limit: 1000\r\nX-RateLimit-Remaining: 999\r\n"
      "X-RateLimit-Reset-After: 1\r\n",
      answer.status);
  if (answer.status != 204)
    text += fmt::format("Content-Type: {}\r\nContent-Length: {}\r\n", answer.type, answer.body.size());
  return text + "\r\n" + answer.body;
}

// None: the client has gone.
net::Task<std::optional<Seen>> read_request(net::Connection connection, std::string& received) {
  std::optional<net::Head> head;
  while (!(head = net::take_head(received)))
    if (!co_await connection.read(received)) co_return std::nullopt;
  size_t size = 0;
  const std::string_view length = net::find_header(head->headers, "content-length").value_or("0");
  std::from_chars(length.data(), length.data() + length.size(), size);
  while (received.size() < size)
    if (!co_await connection.read(received)) co_return std::nullopt;
  const size_t first = head->first_line.find(' '), second = head->first_line.find(' ', first + 1);
  if (second == std::string::npos) co_return std::nullopt;
  Seen request{head->first_line.substr(0, first), head->first_line.substr(first + 1, second - first - 1),
               received.substr(0, size), std::move(head->headers)};
  received.erase(0, size);
  if (request.path.starts_with(API)) request.path.erase(0, API.size());
  co_return request;
}

}

struct ServerThread {
  explicit ServerThread(uint16_t wanted) : port(wanted) {}

  void listen() {
    const net::Listener listener(port);
    port = listener.port();
    accepting = net::start(accept_all(listener));
  }
  void stop_listening() {
    accepting = {};
    connections.clear();
    gateway.forget();
  }

  net::Task<> accept_all(net::Listener listener) {
    while (true) connections.push_back(net::start(serve(co_await listener.accept())));
  }
  net::Task<> serve(net::Connection);
  std::optional<Fault> take_fault(std::string_view path);

  net::Task<> work() {
    world.tell = [this](Snowflake person, std::string_view name, const json::Value& data) {
      gateway.tell(person, name, data);
    };
    while (const auto action = co_await actions.pop()) action();
    stop_listening();
  }

  // Runs it on the server's thread and waits for it.
  void ask(const std::function<void()>& what) {
    std::promise<void> done;
    actions.push([&] {
      what();
      done.set_value();
    });
    done.get_future().wait();
  }

  std::string address() const { return fmt::format("http://127.0.0.1:{}", port); }

  World world;
  Gateway gateway{world};
  uint16_t port;
  std::vector<PathFault> faults;
  std::vector<Seen> seen;
  net::Job accepting;
  std::vector<net::Job> connections;
  net::Queue<std::function<void()>> actions;  // an empty one ends the server
  std::thread thread;
};

std::optional<Fault> ServerThread::take_fault(std::string_view path) {
  for (PathFault& entry : faults)
    if (path.starts_with(entry.prefix) && entry.fault.times-- > 0) return entry.fault;
  return {};
}

net::Task<> ServerThread::serve(net::Connection connection) {
  std::string received;
  while (auto request = co_await read_request(connection, received)) {
    seen.push_back(*request);
    const std::string& path = request->path;
    const auto fault = take_fault(path);
    const bool is_told = fault && (fault->kind == Fault::Status || fault->kind == Fault::RateLimit);
    if (fault && !is_told) connection = behind(*fault, connection);
    if (path.starts_with(GATEWAY) && !is_told) {
      const bool compressed = path.contains("compress=zlib-stream");
      co_await gateway.talk(accept_websocket(connection, request->headers, std::move(received)), compressed);
      co_return;
    }
    const Answer answer = is_told ? failure(*fault) : testing::answer(world, *request, address());
    if (!co_await connection.write(written(answer))) co_return;
    if (answer.afterwards) answer.afterwards();
  }
}

ChatServer::ChatServer(uint16_t port) : thread_(std::make_unique<ServerThread>(port)) {
  thread_->thread = std::thread([server = thread_.get()] { net::run_loop(server->work()); });
  thread_->ask([this] { thread_->listen(); });
}

ChatServer::~ChatServer() {
  thread_->actions.push({});
  thread_->thread.join();
}

std::string ChatServer::address() const {
  return thread_->address();
}

std::string ChatServer::add_user(std::string name, std::string password) {
  std::string token;
  thread_->ask([&] { token = thread_->world.add_person(std::move(name), std::move(password)).token; });
  return token;
}

void ChatServer::fault(std::string path_prefix, Fault fault) {
  thread_->ask([&] { thread_->faults.push_back({std::move(path_prefix), fault}); });
}

void ChatServer::dispatch(std::string_view token, std::string_view name, json::Value data) {
  thread_->ask([&] {
    if (const Person* person = thread_->world.person_by_token(token)) thread_->gateway.tell(person->id, name, data);
  });
}

void ChatServer::drop_gateways(std::optional<uint16_t> code) {
  thread_->ask([&] { thread_->gateway.drop(code); });
}

void ChatServer::restart(std::chrono::milliseconds down) {
  thread_->ask([this] { thread_->stop_listening(); });
  std::this_thread::sleep_for(down);
  thread_->ask([this] { thread_->listen(); });
}

void ChatServer::set_heartbeat(std::chrono::milliseconds interval) {
  thread_->ask([&] { thread_->gateway.heartbeat_interval = interval; });
}

std::vector<Seen> ChatServer::seen(std::string_view path_prefix) const {
  std::vector<Seen> found;
  thread_->ask([&] {
    for (const Seen& request : thread_->seen)
      if (request.path.starts_with(path_prefix)) found.push_back(request);
  });
  return found;
}

}
