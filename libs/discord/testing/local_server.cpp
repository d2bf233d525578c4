#include "discord/testing/local_server.h"

#include <fmt/format.h>

#include "base/files.h"
#include "base/json/parse.h"
#include "discord/testing/furniture.h"
#include "discord/testing/hosts.h"

namespace discord::testing {
namespace {

constexpr std::string_view BOUNDARY = "part-of-a-local-form";

std::string multipart_body(const std::vector<net::FormPart>& form) {
  std::string body;
  for (const net::FormPart& part : form) {
    body += fmt::format("--{}\r\nContent-Disposition: form-data; name=\"{}\"", BOUNDARY, part.name);
    if (!part.file_name.empty())
      body += fmt::format("; filename=\"{}\"\r\nContent-Type: {}", part.file_name, part.content_type);
    body += "\r\n\r\n" + *part.value + "\r\n";
  }
  return body + fmt::format("--{}--\r\n", BOUNDARY);
}

Seen as_seen(const World& world, const net::HttpRequest& request) {
  const size_t host = request.url.find("//") + 2, path = std::min(request.url.find('/', host), request.url.size());
  Seen seen{request.method, path == request.url.size() ? "/" : request.url.substr(path),
            request.body ? *request.body : "", request.headers};
  seen.headers.push_back({"Host", request.url.substr(host, path - host)});
  seen.path = path_at(world, seen.headers.back().value, std::move(seen.path));
  if (!request.file.empty()) seen.body = files::read(request.file).value_or("");
  if (!request.form.empty()) {
    seen.body = multipart_body(request.form);
    seen.headers.push_back({"Content-Type", fmt::format("multipart/form-data; boundary={}", BOUNDARY)});
  }
  return seen;
}

}

LocalServer::LocalServer() {
  world.address = "http://127.0.0.1:1";  // nobody listens there
  furnish(world);
}

Person& LocalServer::person(std::string_view name) {
  Person* const found = world.person_by_name(name);
  if (!found) throw std::logic_error(fmt::format("the test server knows no {}", name));
  return *found;
}

LocalServer::Reply LocalServer::ask(std::string_view who, std::string method, std::string path, const json::Value& body,
                                    net::Headers headers) {
  headers.push_back({"Authorization", person(who).token});
  const Answer answer = respond({std::move(method), std::move(path), to_text(body), std::move(headers)}, {});
  if (answer.afterwards) answer.afterwards();
  return {answer.status, json::parse(answer.body).value_or(json::Value())};
}

void LocalServer::release(size_t which) {
  net::Queue<bool> waiting = held_back_.at(which);
  held_back_.erase(held_back_.begin() + ptrdiff_t(which));
  waiting.push(true);
}

void LocalServer::release() {
  while (held_back()) release(0);
}

net::StandIn LocalServer::stand_in() {
  return {.answer = [this](net::HttpRequest request) { return answer_request(std::move(request)); },
          .serve = [this](net::Connection connection) { return serve(std::move(connection)); }};
}

net::Task<Result<net::HttpAnswer, net::HttpError>> LocalServer::answer_request(net::HttpRequest request) {
  const Seen seen = as_seen(world, request);
  const Fate fate = weather ? weather(seen) : Fate::Fine;
  if (fate == Fate::LateRequest) co_await held_back_.emplace_back().pop();
  if (fate == Fate::LostRequest) co_return std::unexpected(net::HttpError{{"the connection was cut"}});
  auto fault = receive(seen);
  if (fate == Fate::Refused) fault = Fault{.status = 500};
  if (fate == Fate::RateLimited) fault = Fault{.kind = Fault::RateLimit, .seconds = 0.5};
  Answer answer = respond(seen, fault);
  if (answer.afterwards) answer.afterwards();
  co_await net::sleep(std::chrono::milliseconds(0));  // dispatches that are out already arrive first
  if (gateway.is_held() || fate == Fate::LateAnswer || (fault && fault->kind == Fault::Stall))
    co_await held_back_.emplace_back().pop();
  if (fate == Fate::LostAnswer || (fault && (fault->kind == Fault::Cut || fault->kind == Fault::Garble)))
    co_return std::unexpected(net::HttpError{{"the connection was cut"}});
  co_return net::HttpAnswer{answer.status, {{"Content-Type", answer.type}}, std::move(answer.body), request.url};
}

}
