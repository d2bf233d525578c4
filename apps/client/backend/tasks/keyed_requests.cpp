#include "backend/tasks/keyed_requests.h"

#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "backend/tasks/repeated_requests.h"
#include "base/json/reader.h"
#include "discord/api/uploads.h"
#include "discord/model/error_code.h"
#include "discord/model/lenient.h"
#include "discord/routes/account.h"

namespace backend {
namespace {

using discord::http::ApiResult, discord::http::RawAnswer, discord::http::Request;
using json::Value;

void answer(const SessionState& session, std::string& key, ApiResult<Value> result) {
  session.events.for_session(0).send(events::RequestDone{std::move(key), std::move(result)});
}

// The user waits for a change to be answered, so a long wait is reported. A page that loads shows that by itself.
Request build_request(const TaskContext& session, commands::HttpRequest& command) {
  Request request{command.method, std::move(command.path), std::move(command.body), {}};
  discord::http::add_headers(request, command.reason, command.context);
  if (command.method != discord::http::Method::Get)
    request.on_long_wait = [session](std::chrono::seconds time) { session->events.send(events::LongWait{time}); };
  return request;
}

std::unexpected<discord::http::ApiError> error_of(const RawAnswer& refusal) {
  return std::unexpected(discord::http::ApiError({discord::http::api_error_text(refusal.body)}, refusal.status,
                                                 discord::model::taken<uint64_t>(refusal.body["code"])));
}

// The MFA demand in a refusal: the service wants a code or the password before it goes on.
std::optional<Value> wanted_confirmation(const RawAnswer& refusal) {
  const Value& demand = refusal.body["mfa"];
  if (discord::model::taken<uint64_t>(refusal.body["code"]) != discord::model::error_code::MFA_REQUIRED ||
      demand["ticket"].kind() != json::Kind::Text)
    return {};
  return demand;
}

// Trades the code or password for an MFA token, which is good for one request.
net::Task<ApiResult<std::string>> confirm(discord::http::ApiClient api, commands::MfaAnswer given) {
  const auto answer =
      co_await api.send_raw(discord::http::request_of(routes::finish_mfa(given.ticket, given.mfa_type, given.data)));
  if (!answer) co_return std::unexpected(answer.error());
  const Value& token = answer->body["token"];
  if (answer->status > 299 || token.kind() != json::Kind::Text) co_return error_of(*answer);
  co_return std::string(token.text());
}

net::Task<ApiResult<Value>> send_confirmed(TaskContext session, commands::HttpRequestWithMfa command) {
  Request request = build_request(session, command.request);
  if (command.answer) {
    auto token = co_await confirm(session->api, std::move(*command.answer));
    if (!token) co_return std::unexpected(token.error());
    request.headers.push_back({"X-Discord-MFA-Authorization", std::move(*token)});
  }
  auto answer = co_await session->api.send_raw(std::move(request));
  if (!answer) co_return std::unexpected(answer.error());
  if (answer->status < 300) co_return std::move(answer->body);
  if (const auto demand = wanted_confirmation(*answer)) co_return json::object({{"__mfa", *demand}});
  co_return error_of(*answer);
}

// Only the answer to a new password has both the user's id and a token.
void tell_new_login(const SessionState& session, const Value& answer) {
  const auto user = discord::model::id_from(answer["id"]);
  if (const std::string_view token = answer["token"].text(); user && !token.empty())
    session.events.for_session(0).send(events::LoginReplaced{{session.api.server(), *user}, std::string(token)});
}

}

net::Task<ApiResult<std::string>> outcome(TaskContext session, commands::HttpRequest command) {
  if (command.first)
    if (auto taken = co_await outcome(session, *command.first); !taken) co_return taken;
  Request request = build_request(session, command);
  if (command.tries == commands::Tries::One) co_return co_await session->api.execute(std::move(request));
  co_return co_await carry_out(session, std::move(request), command.tries, command.rebase, command.record,
                               command.is_leaving);
}

net::Task<> http_request_task(TaskContext session, commands::HttpRequest command) {
  std::string key = command.key;
  const auto text = co_await outcome(session, std::move(command));
  answer(*session, key, discord::http::read_answer<Value>(text));
}

net::Task<> catch_up_task(TaskContext session, commands::CatchUp command) {
  co_await catch_up(session, command.longest);
  answer(*session, command.key, Value());
}

net::Task<> raw_request_task(TaskContext session, commands::HttpRequestRaw command) {
  std::string key = command.request.key;
  const auto raw = co_await session->api.send_raw(build_request(session, command.request));
  if (!raw) co_return answer(*session, key, std::unexpected(raw.error()));
  answer(*session, key, json::object({{"body", raw->body}, {"status", raw->status}}));
}

net::Task<> mfa_request_task(TaskContext session, commands::HttpRequestWithMfa command) {
  std::string key = command.request.key;
  const auto turn = co_await session->account->securing.take();
  auto result = co_await send_confirmed(session, std::move(command));
  if (result) tell_new_login(*session, *result);
  answer(*session, key, std::move(result));
}

net::Task<> multipart_request_task(TaskContext session, commands::MultipartUpload upload) {
  discord::http::Form form{std::move(upload.fields), upload.file.name, upload.file.content_type, upload.file.bytes};
  answer(*session, upload.key, co_await session->api.post_multipart(upload.path, std::move(form)));
}

net::Task<> upload_attachments_task(TaskContext session, commands::UploadAttachments upload) {
  // The form waits for its answer, so it gives up even without a connection.
  int tries = 0;
  const auto again = [&](discord::http::ApiError) -> net::Task<bool> {
    co_await net::sleep(std::chrono::seconds(4));
    co_return ++tries < 12;
  };
  auto uploaded =
      co_await discord::http::upload_attachments(session->api, upload.channel, std::move(upload.files), again);
  if (uploaded && upload.next) co_return co_await http_request_task(session, upload.next(*uploaded));
  constexpr int FAILED_DEPENDENCY = 424;  // so nobody looks for what wasn't made
  if (!uploaded && uploaded.error().leaves_open()) uploaded.error().status = FAILED_DEPENDENCY;
  answer(*session, upload.key, std::move(uploaded));
}

}
