#include "discord/api/send_route.h"

#include <cassert>

#include "base/text/encodings.h"
#include "discord/api/fingerprint.h"

namespace discord::http {

Request request_of(const routes::Call& call, Headers headers) {
  assert(!call.form && !call.rebase);  // ApiClient::post_multipart and app::request send those
  Request request{call.method, call.path, {}, std::move(headers)};
  if (call.body) request.body = *call.body;
  add_headers(request, call.reason, call.context);
  return request;
}

net::Task<ApiResult<std::string>> send_for_text(const ApiClient& api, const routes::Call& call, Headers headers) {
  return api.execute(request_of(call, std::move(headers)));
}

void add_headers(Request& request, std::string_view reason, std::string_view context) {
  if (!reason.empty()) request.headers.push_back({"X-Audit-Log-Reason", text::percent_escape(reason, "%")});
  if (!context.empty()) request.headers.push_back(context_properties_header(context));
}

}
