/*
 * Sends HTTP requests through libcurl as coroutines and gathers the answers. HttpClient::send
 * leads to send_all, which checks the headers, loads libcurl and follows redirects. Each hop goes
 * through send_or_ask_again, which may try a GET twice, to send_once, which makes one transfer.
 * There an Exchange holds what the coroutine shares with the callbacks take_header and take_body.
 * libcurl knows it by a raw pointer, so it has to outlive the transfer.
 */
#include "net/http_client.h"

#include <algorithm>
#include <cstdlib>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/url.h"
#include "net/curl_transfer.h"
#include "net/file_body.h"
#include "net/libcurl.h"
#include "net/loop.h"
#include "net/manual_loop.h"

namespace net {
namespace {

struct ListFree {
  void operator()(curl_slist* list) const { curl().slist_free_all(list); }
};
struct MimeFree {
  void operator()(curl_mime* form) const { curl().mime_free(form); }
};

// The data that libcurl reads and writes. It mustn't move until the transfer has ended.
struct Exchange {
  // Only a reference: the request belongs to the coroutine that awaits send_once, which stays
  // suspended until the transfer is over.
  const HttpRequest& request;
  HttpAnswer answer;
  bool too_long = false, is_success = false;
  int status = 0;
  size_t received = 0;
  std::optional<uint64_t> length;
  std::string_view unsent;
  std::unique_ptr<curl_slist, ListFree> headers;
  std::unique_ptr<curl_mime, MimeFree> form;
  std::unique_ptr<FileBody> file;
};

size_t take_body(char* bytes, size_t, size_t count, void* to) {
  auto& exchange = *static_cast<Exchange*>(to);
  // Adds up all pieces, so that a body without an announced length is limited too. Returning 0
  // makes libcurl break off, and too_long tells send_once why.
  exchange.too_long = (exchange.received += count) > exchange.request.most_bytes;
  if (exchange.too_long) return 0;
  // Only a 2xx body goes to take_piece. The text of a 403, say, is collected in the answer even if
  // the caller has set a callback.
  if (const auto& take = exchange.request.take_piece; take && exchange.is_success)
    return take({bytes, count}, exchange.length) ? count : 0;
  exchange.answer.body.append(bytes, count);
  return count;
}

size_t take_header(char* bytes, size_t, size_t count, void* to) {
  auto& exchange = *static_cast<Exchange*>(to);
  Headers& headers = exchange.answer.headers;
  const std::string_view line(bytes, count);
  if (line.starts_with("HTTP/")) {
    headers.clear();  // an earlier answer was only "100 Continue" or the like
    // In "HTTP/1.1 200 OK" the part from the first space is " 200 OK". atoi skips the space and
    // stops after the digits, which gives 200.
    exchange.status = std::atoi(line.substr(std::min(line.find(' '), line.size())).data());
    exchange.is_success = exchange.status / 100 == 2;
  }
  if (const size_t colon = line.find(':'); colon != line.npos)
    headers.push_back({std::string(line.substr(0, colon)), std::string(text::trim(line.substr(colon + 1)))});
  // The empty line ends the headers, so the list is complete here and no piece of the body has
  // come yet.
  if (line == "\r\n" && exchange.is_success && exchange.request.take_head)
    exchange.request.take_head(exchange.status, headers);
  // An answer to HEAD may announce the length of a body that it doesn't bring, so that length
  // mustn't count as too long.
  if (line != "\r\n" || exchange.request.method == "HEAD") return count;
  // If the server announces too long a body, it isn't read at all.
  const auto length = find_header(headers, "content-length");
  exchange.length = length ? std::optional(std::strtoull(length->data(), nullptr, 10)) : std::nullopt;
  // An empty optional compares as less than any number, so an answer without a length passes here
  // and is limited by take_body.
  exchange.too_long = exchange.length > exchange.request.most_bytes;
  return exchange.too_long ? 0 : count;
}

size_t read_text(char* to, size_t, size_t room, void* unsent) {
  auto& left = *static_cast<std::string_view*>(unsent);
  // Copies at most `room` bytes. Once nothing is left it returns 0, by which libcurl knows the end
  // of the body.
  const size_t count = left.copy(to, room);
  left.remove_prefix(count);
  return count;
}

// Headers may contain text from outside, in which a line break would begin another header.
bool can_be_sent(const HttpRequest& request) {
  const auto is_clean = [](const Header& header) {
    return header.name.find_first_of("\r\n:") == std::string::npos &&
           header.value.find_first_of("\r\n") == std::string::npos;
  };
  return std::ranges::all_of(request.headers, is_clean);
}

void set_headers(CURL* easy, Exchange& exchange) {
  curl_slist* lines = nullptr;
  // libcurl takes "X-None;" as a header with an empty value, whereas "X-None:" would tell it to
  // leave the header out.
  for (const auto& [name, value] : exchange.request.headers)
    lines = curl().slist_append(lines, (value.empty() ? name + ';' : name + ": " + value).c_str());
  lines = curl().slist_append(lines, "Expect:");  // some servers never answer to it
  // For a form, libcurl itself writes the type with the boundary between the parts, so the header
  // must stay.
  if (exchange.request.form.empty() && !find_header(exchange.request.headers, "content-type"))
    lines = curl().slist_append(lines, "Content-Type:");  // libcurl would call any body a form
  // libcurl doesn't copy the list, so the Exchange keeps it until the transfer is over.
  exchange.headers.reset(lines);
  curl().easy_setopt(easy, CURLOPT_HTTPHEADER, lines);
}

void set_form(CURL* easy, Exchange& exchange) {
  exchange.form.reset(curl().mime_init(easy));
  for (const FormPart& field : exchange.request.form) {
    curl_mimepart* part = curl().mime_addpart(exchange.form.get());
    curl().mime_name(part, field.name.c_str());
    // The size is passed along, so a value may contain zero bytes, as pictures do. libcurl makes
    // its own copy.
    curl().mime_data(part, field.value->data(), field.value->size());
    if (!field.file_name.empty()) curl().mime_filename(part, field.file_name.c_str());
    if (!field.content_type.empty()) curl().mime_type(part, field.content_type.c_str());
  }
  curl().easy_setopt(easy, CURLOPT_MIMEPOST, exchange.form.get());
}

void set_body(CURL* easy, Exchange& exchange) {
  const HttpRequest& request = exchange.request;
  // Only one source is sent: a form goes before a file, and a file before `body`.
  if (!request.form.empty()) {
    set_form(easy, exchange);
  } else if (exchange.file) {
    exchange.file->send_with(easy);
  } else if (request.body || request.method == "POST" || request.method == "PUT" || request.method == "PATCH") {
    // Servers also expect a length for an empty body. The body is sent as a stream, so that libcurl can't send it again
    // when the connection turns out to be closed: the request may already have been carried out.
    exchange.unsent = request.body ? std::string_view(*request.body) : std::string_view();
    curl().easy_setopt(easy, CURLOPT_POST, 1L);
    curl().easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(exchange.unsent.size()));
    curl().easy_setopt(easy, CURLOPT_READFUNCTION, read_text);
    curl().easy_setopt(easy, CURLOPT_READDATA, &exchange.unsent);
  }
  // CURLOPT_CUSTOMREQUEST changes only the word in the request line. With "HEAD" alone, libcurl
  // would still wait for a body, hence CURLOPT_NOBODY.
  if (request.method == "HEAD") curl().easy_setopt(easy, CURLOPT_NOBODY, 1L);
  if (request.method != "GET") curl().easy_setopt(easy, CURLOPT_CUSTOMREQUEST, request.method.c_str());
}

std::shared_ptr<CurlLoop> shared_connections() {
  // The slot holds a shared_ptr<void>, so the cast below relies on nothing but a CurlLoop being
  // put into it. A caller's pointer keeps its loop alive even when renew_connections empties the
  // slot.
  std::shared_ptr<void>& kept = loop_connections();
  if (!kept) kept = make_curl_loop();
  return std::static_pointer_cast<CurlLoop>(kept);
}

void set_limits(CURL* easy, const HttpRequest& request) {
  curl().easy_setopt(easy, CURLOPT_TIMEOUT_MS, long(request.time_limit.count()));
  if (request.longest_silence.count() == 0) return;
  // Less than one byte a second for that many seconds ends the transfer with
  // CURLE_OPERATION_TIMEDOUT, the same code as for the whole time limit.
  curl().easy_setopt(easy, CURLOPT_LOW_SPEED_LIMIT, 1L);
  curl().easy_setopt(easy, CURLOPT_LOW_SPEED_TIME, long(request.longest_silence.count()));
}

Task<Result<HttpAnswer, HttpError>> send_once(const HttpRequest& request, const std::string& user_agent) {
  // Declared before the transfer and therefore destroyed after it, also when the coroutine is
  // dropped while it waits. The callbacks and libcurl's options point into it.
  Exchange exchange{.request = request};
  const HttpError unreadable{{fmt::format("can't read {}", request.file.filename().string())}};
  if (!request.file.empty()) exchange.file = co_await FileBody::open(request.file);
  if (!request.file.empty() && !exchange.file) co_return std::unexpected(unreadable);
  CurlTransfer transfer(shared_connections());
  CURL* const easy = transfer.handle();
  set_connection(easy, request.url);
  set_limits(easy, request);
  curl().easy_setopt(easy, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_2TLS);
  // Waits until the first connection shows whether it takes several requests at once. An encrypted one shows that when
  // it opens, a plain one only with its first answer.
  curl().easy_setopt(easy, CURLOPT_PIPEWAIT, long(request.url.starts_with("https:")));
  curl().easy_setopt(easy, CURLOPT_ACCEPT_ENCODING, "");
  curl().easy_setopt(easy, CURLOPT_USERAGENT, user_agent.c_str());
  curl().easy_setopt(easy, CURLOPT_WRITEFUNCTION, take_body);
  curl().easy_setopt(easy, CURLOPT_WRITEDATA, &exchange);
  curl().easy_setopt(easy, CURLOPT_HEADERFUNCTION, take_header);
  curl().easy_setopt(easy, CURLOPT_HEADERDATA, &exchange);
  set_headers(easy, exchange);
  set_body(easy, exchange);

  const int code = co_await transfer.run();
  long status = 0;
  curl().easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
  // The connection may be dead. Without this, the second try of send_or_ask_again could be given
  // the same one again.
  if (code == CURLE_OPERATION_TIMEDOUT) renew_connections();
  // The order of these checks matters: a shortened file or a callback that returned 0 also makes
  // libcurl fail, but its own text wouldn't name the cause.
  if (exchange.file && exchange.file->is_cut()) co_return std::unexpected(unreadable);
  if (exchange.too_long) co_return std::unexpected(HttpError{{"the answer is too long"}, true, false, true});
  // A status other than 0 means that a status line has arrived, so the answer began. A take_piece
  // that returned false ends here too.
  if (code != CURLE_OK)
    co_return std::unexpected(HttpError{{transfer.cause(code)}, status != 0, code == CURLE_OPERATION_TIMEDOUT});
  exchange.answer.status = int(status);
  exchange.answer.url = request.url;
  // A member isn't moved by itself on return, so without std::move the whole body would be copied.
  co_return std::move(exchange.answer);
}

// A connection that stays silent may have died unnoticed, for example after a change of networks. A GET doesn't wait
// for its time limit, but is sent once more on a new connection.
Task<Result<HttpAnswer, HttpError>> send_or_ask_again(const HttpRequest& request, const std::string& user_agent) {
  constexpr std::chrono::seconds LONG_SILENCE{5};
  // Requests with callbacks are left out, since a second try could hand them the same head or
  // pieces again.
  const bool only_asks = request.method == "GET" && !request.take_head && !request.take_piece;
  if (!only_asks || request.longest_silence.count() > 0 || request.time_limit <= LONG_SILENCE)
    co_return co_await send_once(request, user_agent);
  HttpRequest first = request;
  first.longest_silence = LONG_SILENCE;
  auto answer = co_await send_once(first, user_agent);
  // Only a timeout leads to the second try. It has no limit on silence but a full time limit of
  // its own, so with the default of 60 s a server that never answers costs about 65 s.
  if (answer || !answer.error().timed_out) co_return answer;
  co_return co_await send_once(request, user_agent);
}

// The request that a redirect asks for next.
Result<HttpRequest> redirected(HttpRequest request, int status, std::string_view location) {
  const auto from = text::parse_url(request.url);
  const auto to = text::parse_url(location, from ? &*from : nullptr);
  if (!from || !to) return std::unexpected(base::Error{"redirected to an address that can't be read"});
  const bool same_place = origin(*to) == origin(*from);
  // Plain http is accepted only within the same origin.
  if (to->scheme != "https" && !same_place)
    return std::unexpected(base::Error{"redirected to an address that isn't https"});
  if (!same_place && request.stay_on_host) return std::unexpected(base::Error{"redirected to another server"});
  request.url = to_string(*to);
  if (!same_place)
    std::erase_if(request.headers, [](const Header& header) {
      return same_name(header.name, "authorization") || same_name(header.name, "cookie");
    });
  // 303 turns every method but HEAD into GET, 301 and 302 only POST. 307 and 308 repeat the
  // request with its method and body.
  const bool becomes_get = status == 303 || (status < 303 && request.method == "POST");
  if (becomes_get && request.method != "HEAD") {
    request.method = "GET";
    // The content has to go along with the method, because set_body sends whatever is still there.
    request.body = nullptr;
    request.file.clear();
    request.form.clear();
  }
  return request;
}

Task<Result<HttpAnswer, HttpError>> send_all(HttpRequest request, std::string user_agent) {
  constexpr int MOST_REDIRECTS = 10;
  // One check is enough for all hops, since a redirect only removes headers.
  if (!can_be_sent(request)) co_return std::unexpected(HttpError{{"a header holds a line break"}});
  if (const StandIn* stand_in = loop_stand_in()) co_return co_await stand_in->answer(std::move(request));
  if (const auto loaded = load_curl(); !loaded) co_return std::unexpected(HttpError{loaded.error()});
  // Counts from 0 to 10, so the first request and ten redirects are sent, 11 requests at most.
  for (int count = 0; count <= MOST_REDIRECTS; ++count) {
    auto answer = co_await send_or_ask_again(request, user_agent);
    // An error gets status 0, which is no redirect, so it's returned below like any final answer.
    const int status = answer ? answer->status : 0;
    const bool moved = status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
    // A view into the answer's headers. It stays valid for redirected, as `answer` lives until the
    // end of this round.
    const auto location = moved ? find_header(answer->headers, "location") : std::nullopt;
    if (!location) co_return answer;
    auto next = redirected(std::move(request), status, *location);
    if (!next) co_return std::unexpected(HttpError{next.error()});
    request = std::move(*next);
  }
  co_return std::unexpected(HttpError{{"too many redirects"}});
}

}

void renew_connections() {
  loop_connections().reset();
}

Task<Result<HttpAnswer, HttpError>> HttpClient::send(HttpRequest request) const {
  // Not a coroutine itself: the task gets copies of its own, so it doesn't depend on the client.
  return send_all(std::move(request), user_agent_);
}

}
