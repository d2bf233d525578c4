#include "discord/api/send_route.h"

#include <cassert>

#include "base/text/encodings.h"

namespace discord::http {

Request request_of(const routes::Call& call, Headers headers) {
  assert(!call.form);  // ApiClient::post_multipart sends those
  Request request{call.method, call.path, {}, std::move(headers)};
  if (call.body) request.body = *call.body;
  if (!call.reason.empty()) request.headers.push_back(audit_reason_header(call.reason));
  return request;
}

net::Task<ApiResult<std::string>> send_for_text(const ApiClient& api, const routes::Call& call, Headers headers) {
  return api.execute(request_of(call, std::move(headers)));
}

Header audit_reason_header(std::string_view reason) {
  return {"X-Audit-Log-Reason", text::header_encode(reason)};
}

}
