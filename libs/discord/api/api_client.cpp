#include "discord/api/api_client.h"

#include <atomic>
#include <charconv>
#include <cmath>

#include <fmt/format.h>

#include "base/json/reader.h"
#include "base/log.h"
#include "base/text/encodings.h"
#include "base/text/shorten.h"
#include "discord/addresses.h"
#include "discord/api/ratelimit.h"
#include "discord/api/reqlog.h"
#include "discord/api/server.h"
#include "discord/api/service_clock.h"
#include "discord/api/spam_guard.h"
#include "discord/model/error_code.h"
#include "discord/model/lenient.h"
#include "net/http_client.h"

namespace discord::http {

using std::chrono::milliseconds, std::chrono::steady_clock;
using namespace std::chrono_literals;

struct ClientState {
  std::string base;  // fixed: the login must not go to another server
  std::string token;
  uint64_t token_number = 0;  // tells whether a refused token is still the one in use
  bool refused = false, is_gateway_away = false;
  std::function<void()> on_refused, on_answer;
  AskForCaptcha ask_for_captcha;
  ratelimit::RouteLimits limits;
  net::HttpClient service{"TalVerno"}, plain{"TalVerno"};
};

namespace {

constexpr int MOST_ATTEMPTS = 3;
constexpr milliseconds LONG_WAIT = 5s;

std::atomic<uint64_t> rate_limited;

ApiError refusal(int status, std::string_view message, std::optional<uint64_t> code = {}) {
  return {{fmt::format("Discord returned {}{}{}", status, message.empty() ? "" : ": ", message)}, status, code};
}

// Null: it is no JSON.
json::Value read_body(const std::string& body) {
  json::Reader reader = json::lenient(body);
  json::Value answer = reader.value();
  return reader.finish() ? answer : json::Value();
}

bool is_success(const net::HttpAnswer& answer) {
  return answer.status >= 200 && answer.status <= 299;
}

// False: the answer comes from a server that is still starting, or from a proxy whose server is down. Both may answer
// with a 404 and a web page, for example.
bool is_from_service(const net::HttpAnswer& answer) {
  constexpr int TOO_LARGE = 413;  // means the same if a proxy says it
  if (answer.status == TOO_LARGE) return true;
  if (is_success(answer)) return !is_web_page(answer.body);
  const json::Value body = read_body(answer.body);
  return body.has("message") || body.has("code") || body.has("captcha_key");
}

ApiError read_refusal(int status, const std::string& body) {
  constexpr size_t LONGEST = 300;  // it is shown to the user
  const json::Value answer = read_body(body);
  const auto captcha = model::parse_captcha_request(body);
  const std::string why = answer["message"].kind() == json::Kind::Text ? api_error_text(answer)
                          : captcha                                    ? "it wants a captcha"
                          : is_web_page(body)                          ? ""
                                                                       : body;
  ApiError error = refusal(status, text::shortened(why, LONGEST), model::taken<uint64_t>(answer["code"]));
  error.captcha = captcha;
  return error;
}

// Text from messages and input fields must not lead a request to another route.
bool is_route(std::string_view path) {
  const auto fits = [](char c) { return uint8_t(c) > ' ' && c != 0x7F && c != '#' && c != '\\'; };
  const std::string_view route = path.substr(0, path.find('?'));
  return path.starts_with('/') && std::ranges::all_of(path, fits) && !route.contains("/../") && !route.ends_with("/..");
}

struct UsedToken {
  std::string token;
  uint64_t number = 0;
};

ApiResult<UsedToken> current_token(const ClientState& client) {
  if (client.refused) return std::unexpected(refusal(401, "401: Unauthorized"));
  return UsedToken{client.token, client.token_number};
}

bool is_login_refused(const net::HttpAnswer& answer) {
  if ((answer.status != 401 && answer.status != 400) || !is_from_service(answer)) return false;
  const uint64_t code = read_refusal(answer.status, answer.body).code.value_or(0);
  return answer.status == 401 ? code == 0 : code == model::error_code::INVALID_TOKEN;
}

void mark_token_dead(ClientState& client, const UsedToken& used) {
  if (client.refused || used.number != client.token_number || used.token.empty()) return;
  client.refused = true;
  log::warn("discord::http", "the login was refused");
  if (client.on_refused) client.on_refused();
}

struct Sending {
  std::shared_ptr<ClientState> client;
  Method method{};
  std::string path;
  Headers headers;
  std::shared_ptr<const std::string> body;
  std::vector<net::FormPart> form;
  milliseconds time_limit = 30s;
  std::function<json::Value()> latest_body{};
  std::function<void(std::chrono::seconds)> on_long_wait{};
  std::function<void()> on_captcha{};
  bool is_unasked = false;
  int times_limited = 0;
  const char* limited_too_often = "rate limited too many times on {}";
  std::string route = ratelimit::route_key(method, path);
};

// A photo or another file may be on its way for minutes, and wait in the network's buffers long after its last byte has
// left.
std::chrono::seconds longest_silence(const Sending& sending) {
  constexpr size_t LARGE = 64 << 10;
  const bool is_large = !sending.form.empty() || (sending.body && sending.body->size() > LARGE);
  return is_large ? 120s : std::chrono::ceil<std::chrono::seconds>(sending.time_limit);
}

net::HttpRequest build_request(const Sending& sending, const std::string& token) {
  const bool only_asks = sending.method == Method::Get;
  net::HttpRequest request{.method = std::string(name_of(sending.method)),
                           .url = server::api_url(sending.client->base, sending.path),
                           .headers = {{"User-Agent", fingerprint::user_agent()},
                                       {"Accept-Language", fingerprint::accept_language()},
                                       {"X-Super-Properties", text::base64(to_text(fingerprint::properties()))}},
                           .body = sending.body,
                           .form = sending.form,
                           .time_limit = only_asks ? sending.time_limit : 0ms,
                           .longest_silence = only_asks ? 0s : longest_silence(sending),
                           .stay_on_host = true};
  Headers& headers = request.headers;
  if (!token.empty()) headers.push_back({"Authorization", token});
  if (auto name = locale()) headers.push_back({"X-Discord-Locale", std::move(*name)});
  if (auto name = fingerprint::timezone()) headers.push_back({"X-Discord-Timezone", std::move(*name)});
  if (sending.method != Method::Get) headers.push_back({"Origin", std::string(addresses::WEB)});
  if (sending.body) headers.push_back({"Content-Type", "application/json"});
  headers.insert(headers.end(), sending.headers.begin(), sending.headers.end());
  return request;
}

struct Pause {
  milliseconds time{};
  bool all_routes = false, is_slow_mode = false;
};

// The pause that a 429 asks for. None: it names no time, and is a refusal.
std::optional<Pause> wait_after_429(const net::HttpAnswer& answer) {
  const json::Value body = read_body(answer.body);
  double seconds = model::taken<double>(body["retry_after"]).value_or(NAN);
  if (const auto header = net::find_header(answer.headers, "retry-after"))
    std::from_chars(header->data(), header->data() + header->size(), seconds);
  if (!std::isfinite(seconds)) return {};
  const bool global = body["global"].boolean() || net::find_header(answer.headers, "x-ratelimit-global");
  const bool is_slow_mode = model::taken<uint64_t>(body["code"]) == model::error_code::SLOW_MODE;
  return Pause{milliseconds(int64_t(std::clamp(seconds, is_slow_mode ? 1.0 : 0.0, 1e6) * 1000)), global, is_slow_mode};
}

// Returns the answer. None: the service asked to wait, and `limits` knows for how long.
net::Task<ApiResult<std::optional<net::HttpAnswer>>> send_once(Sending& sending, net::HttpRequest request,
                                                               milliseconds held_back) {
  const uint64_t row = reqlog::begin(sending.method, sending.path, held_back);
  const auto asked = steady_clock::now();
  auto answer = co_await sending.client->service.send(std::move(request));
  if (!answer) {
    reqlog::finish(row, 0, 0);
    const char* what = answer.error().began ? "couldn't read Discord's answer" : "couldn't reach Discord";
    co_return failed(fmt::format("{} ({})", what, answer.error().text));
  }
  reqlog::finish(row, uint16_t(answer->status), answer->body.size());
  spam_guard::note_answer(sending.method, sending.path, answer->status);
  if (sending.client->on_answer) sending.client->on_answer();
  sending.client->limits.learn(sending.route, answer->headers);
  compare_clocks(answer->headers);
  if (answer->status != 429) co_return std::move(*answer);

  ++rate_limited;
  const std::optional<Pause> pause = wait_after_429(*answer);
  if (!pause) co_return std::move(*answer);
  log::info("discord::http", "rate limit{} on {}: {} ms", pause->all_routes ? " for everything" : "", sending.route,
            pause->time.count());
  if (!pause->is_slow_mode) {
    sending.client->limits.stop(sending.route, pause->time, pause->all_routes);
    ++sending.times_limited;
  }
  if (pause->time > ratelimit::LONGEST_WAIT) co_return std::unexpected(read_refusal(429, answer->body));
  // In slow mode a message gets its turn in the end, however many others of the same user go first.
  if (pause->is_slow_mode) sending.client->limits.slow_down(sending.route, pause->time, asked);
  co_return std::nullopt;
}

// Repeats only what the service has put off: anything else may have been carried out.
net::Task<ApiResult<net::HttpAnswer>> exchange(Sending sending, milliseconds hold) {
  if (hold > 0ms) co_await net::sleep(hold);
  while (sending.times_limited < MOST_ATTEMPTS) {
    const milliseconds wait = sending.client->limits.closed_for(sending.route);
    if (wait >= LONG_WAIT && wait <= ratelimit::LONGEST_WAIT && sending.on_long_wait)
      sending.on_long_wait(std::chrono::ceil<std::chrono::seconds>(wait));
    const auto began = steady_clock::now();
    const auto place = co_await sending.client->limits.wait(sending.route);
    if (!place) co_return std::unexpected(refusal(429, "You are being rate limited."));
    const auto held_back = std::exchange(hold, 0ms) + std::chrono::floor<milliseconds>(steady_clock::now() - began);
    const auto used = current_token(*sending.client);
    if (!used) co_return std::unexpected(used.error());
    if (sending.latest_body) sending.body = std::make_shared<std::string>(to_text(sending.latest_body()));
    auto answer = co_await send_once(sending, build_request(sending, used->token), held_back);
    if (!answer) co_return std::unexpected(std::move(answer).error());
    if (!*answer) continue;
    // This isn't the service's own answer, so nobody knows what became of the request.
    if ((sending.client->is_gateway_away || is_success(**answer)) && !is_from_service(**answer))
      co_return failed(fmt::format("couldn't reach Discord (the server answered {})", (*answer)->status));
    if (is_login_refused(**answer)) mark_token_dead(*sending.client, *used);
    co_return std::move(**answer);
  }
  co_return std::unexpected(ApiError({fmt::format(fmt::runtime(sending.limited_too_often), sending.route)}, 429));
}

ApiResult<std::string> accepted(ApiResult<net::HttpAnswer> answer) {
  if (!answer) return std::unexpected(std::move(answer).error());
  if (!is_success(*answer)) return std::unexpected(read_refusal(answer->status, answer->body));
  if (answer->status == 204 || answer->body.empty()) return "null";
  return std::move(answer->body);
}

// The service may ask for a captcha before any request. The user is asked once, and the request is sent once more.
net::Task<ApiResult<net::HttpAnswer>> exchange_as_human(Sending sending, milliseconds hold = 0ms) {
  constexpr int BAD_REQUEST = 400;
  auto answer = co_await exchange(sending, hold);
  const bool is_asked_for = sending.method != Method::Get && !sending.is_unasked && sending.client->ask_for_captcha;
  if (!answer || answer->status != BAD_REQUEST || !is_asked_for) co_return answer;
  const auto challenge = model::parse_captcha_request(answer->body);
  if (!challenge) co_return answer;
  if (sending.on_captcha) sending.on_captcha();
  const auto solved = co_await sending.client->ask_for_captcha(*challenge);
  if (!solved) {
    ApiError refused = read_refusal(answer->status, answer->body);
    refused.is_given_up = true;
    co_return std::unexpected(std::move(refused));
  }
  std::ranges::move(captcha_headers(solved), std::back_inserter(sending.headers));
  co_return co_await exchange(std::move(sending), 0ms);
}

std::optional<model::Snowflake> channel_of(std::string_view path) {
  constexpr std::string_view CHANNELS = "/channels/";
  if (!path.starts_with(CHANNELS)) return {};
  path.remove_prefix(CHANNELS.size());
  return model::id_from(path.substr(0, path.find('/')));
}

net::Task<ApiResult<net::HttpAnswer>> send_json(std::shared_ptr<ClientState> client, Request request) {
  if (!is_route(request.path)) co_return failed(fmt::format("not a route: {}", request.path));
  const auto content = request.body ? (*request.body)["content"].text() : std::string_view();
  const milliseconds hold = spam_guard::check(request.path, channel_of(request.path), content);
  Sending sending{.client = std::move(client),
                  .method = request.method,
                  .path = std::move(request.path),
                  .headers = std::move(request.headers),
                  .time_limit = request.time_limit,
                  .latest_body = std::move(request.latest_body),
                  .on_long_wait = std::move(request.on_long_wait),
                  .on_captcha = std::move(request.on_captcha),
                  .is_unasked = request.is_unasked};
  if (request.body) sending.body = std::make_shared<std::string>(to_text(*request.body));
  co_return co_await exchange_as_human(std::move(sending), hold);
}

net::Task<ApiResult<std::string>> execute_for(std::shared_ptr<ClientState> client, Request request) {
  co_return accepted(co_await send_json(std::move(client), std::move(request)));
}

net::Task<ApiResult<json::Value>> send_for(std::shared_ptr<ClientState> client, Request request) {
  co_return read_answer<json::Value>(co_await execute_for(std::move(client), std::move(request)));
}

net::Task<ApiResult<RawAnswer>> send_raw_for(std::shared_ptr<ClientState> client, Request request) {
  auto answer = co_await send_json(std::move(client), std::move(request));
  if (!answer) co_return std::unexpected(std::move(answer).error());
  co_return RawAnswer{answer->status, read_body(answer->body)};
}

bool is_media_type(std::string_view type) {
  constexpr std::string_view MARKS = "!#$&-^_.+";
  const auto fits = [&](char c) { return std::isalnum(uint8_t(c)) || MARKS.contains(c); };
  const size_t slash = type.find('/');
  const std::string_view name = type.substr(0, type.find(';'));
  return slash != type.npos && slash > 0 && slash + 1 < name.size() &&
         std::ranges::all_of(name.substr(0, slash), fits) && std::ranges::all_of(name.substr(slash + 1), fits) &&
         type.find_first_of("\r\n") == type.npos;
}

net::Task<ApiResult<json::Value>> post_form(std::shared_ptr<ClientState> client, std::string path, Form form) {
  if (!is_route(path)) co_return failed(fmt::format("not a route: {}", path));
  if (!is_media_type(form.content_type)) co_return failed(fmt::format("not a type of files: {}", form.content_type));
  spam_guard::check(path);
  Sending sending{.client = std::move(client),
                  .method = Method::Post,
                  .path = std::move(path),
                  .time_limit = 120s,
                  .limited_too_often = "rate limited too many times while uploading"};
  for (auto& [name, value] : form.fields)
    sending.form.push_back({.name = std::move(name), .value = std::make_shared<std::string>(std::move(value))});
  sending.form.push_back({"file", form.file, form.file_name, form.content_type});
  co_return read_answer<json::Value>(accepted(co_await exchange_as_human(std::move(sending))));
}

}

std::unexpected<ApiError> failed(std::string text) {
  return std::unexpected(ApiError({std::move(text)}));
}

bool is_web_page(std::string_view body) {
  const size_t first = body.find_first_not_of("\xEF\xBB\xBF \t\r\n");
  return first != body.npos && body[first] == '<';
}

ApiClient::ApiClient(std::string token, std::string server) : state_(std::make_shared<ClientState>(std::move(server))) {
  set_token(std::move(token));
}

const std::string& ApiClient::server() const {
  return state_->base;
}

void ApiClient::set_token(std::string token) {
  state_->token = std::move(token);
  state_->refused = false;
  ++state_->token_number;
}

void ApiClient::on_refused(std::function<void()> tell) {
  state_->on_refused = std::move(tell);
}

void ApiClient::on_answer(std::function<void()> tell) {
  state_->on_answer = std::move(tell);
}

void ApiClient::on_captcha(AskForCaptcha ask) {
  state_->ask_for_captcha = std::move(ask);
}

void ApiClient::set_gateway_away(bool is_away) {
  state_->is_gateway_away = is_away;
}

net::Task<ApiResult<json::Value>> ApiClient::send(Method method, std::string path,
                                                  std::optional<json::Value> body) const {
  return send_for(state_, {method, std::move(path), std::move(body), {}});
}

net::Task<ApiResult<std::string>> ApiClient::execute(Request request) const {
  return execute_for(state_, std::move(request));
}

net::Task<ApiResult<RawAnswer>> ApiClient::send_raw(Request request) const {
  return send_raw_for(state_, std::move(request));
}

net::Task<ApiResult<json::Value>> ApiClient::post_multipart(std::string path, Form form) const {
  return post_form(state_, std::move(path), std::move(form));
}

net::HttpClient& ApiClient::plain() const {
  return state_->plain;
}

void ApiClient::slow_mode_changed(model::Snowflake channel) {
  state_->limits.slow_mode_changed("/channels/" + to_string(channel));
}

uint64_t rate_limit_answers() {
  return rate_limited;
}

}
