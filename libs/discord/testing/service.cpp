#include "discord/testing/service.h"

#include <algorithm>
#include <charconv>

#include <fmt/format.h>

#include "base/json/parse.h"
#include "discord/testing/furniture.h"
#include "discord/testing/hosts.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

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

bool is_error_answer(const std::optional<Fault>& fault) {
  return fault && (fault->kind == Fault::Status || fault->kind == Fault::RateLimit);
}

Answer failure(const Fault& fault) {
  if (fault.message.starts_with('<')) return {fault.status, fault.message, "text/html"};  // a proxy's page
  if (fault.kind == Fault::Status) return error(fault.status, fault.message, fault.code);
  return {429, to_text(json::object({{"message", "You are being rate limited."},
                                     {"retry_after", fault.seconds},
                                     {"global", fault.is_global}}))};
}

std::string written(const Answer& answer) {
  std::string text = fmt::format(
      "HTTP/1.1 {} -\r\nX-RateLimit-Bucket: all\r\nX-RateLimit-Limit: 1000\r\nX-RateLimit-Remaining: 999\r\n"
      "X-RateLimit-Reset-After: 1\r\n",
      answer.status);
  if (answer.status != 204)
    text += fmt::format("Content-Type: {}\r\nContent-Length: {}\r\n", answer.type, answer.body.size());
  return text + answer.headers + "\r\n" + answer.body;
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
  co_return request;
}

}

Service::Service() {
  world.tell = [this](Snowflake person, std::string_view name, const json::Value& data) {
    gateway.tell(person, name, data);
  };
  lay_out(world);
}

void Service::fault(std::string path_prefix, Fault fault) {
  faults_.emplace_back(std::move(path_prefix), std::move(fault));
}

void Service::set_sloppy(Sloppiness how) {
  gateway.sloppiness = how;
}

std::vector<Seen> Service::seen(std::string_view path_prefix) const {
  std::vector<Seen> found;
  for (const Seen& request : seen_)
    if (request.path.starts_with(path_prefix)) found.push_back(request);
  return found;
}

net::Task<> Service::serve(net::Connection connection) {
  std::string received;
  while (auto request = co_await read_request(connection, received)) {
    const std::string host(net::find_header(request->headers, "host").value_or(""));
    request->path = path_at(world, host, std::move(request->path));
    const auto fault = receive(*request);
    if (fault && !is_error_answer(fault)) connection = behind(*fault, connection);
    if (net::find_header(request->headers, "upgrade") && request->path.starts_with("/gateway") &&
        !is_error_answer(fault)) {
      const bool compressed = request->path.contains("compress=zlib-stream");
      co_await gateway.talk(accept_websocket(connection, request->headers, std::move(received)), compressed, host);
      co_return;
    }
    const Answer answer = respond(*request, fault);
    if (!co_await connection.write(written(answer))) co_return;
    if (answer.afterwards) answer.afterwards();
  }
}

std::optional<Fault> Service::receive(const Seen& request) {
  seen_.push_back(request);
  for (auto& [prefix, fault] : faults_) {
    const bool fits = request.path.starts_with(prefix) && (fault.method.empty() || fault.method == request.method);
    if (fits && fault.times-- > 0) return fault;
  }
  return {};
}

Answer Service::respond(const Seen& request, const std::optional<Fault>& fault) {
  if (is_error_answer(fault)) return failure(*fault);
  if (request.path.empty()) return error(421, "Misdirected Request");
  Answer answer = testing::answer(world, request);
  if (request.method != "GET") gateway.update_member_lists();
  const bool is_strange = gateway.sloppiness != Sloppiness{} || gateway.mutate;
  if (is_strange && answer.status < 300 && answer.type == "application/json")
    if (const auto body = json::parse(answer.body)) answer.body = to_text(gateway.as_sent(*body));
  return answer;
}

}
