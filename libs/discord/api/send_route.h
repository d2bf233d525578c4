#pragma once

#include <string>
#include <type_traits>
#include <utility>

#include "discord/api/api_client.h"
#include "discord/routes/route.h"

// Sends routes from the network thread, except changes that have a Rebase.
namespace discord::http {

Request request_of(const routes::Call&, Headers = {});

// Returns the answer's text, for callers that read it in their own way.
net::Task<ApiResult<std::string>> send_for_text(const ApiClient&, const routes::Call&, Headers = {});

template <class T> net::Task<ApiResult<T>> send(ApiClient api, routes::Route<T> route, Headers headers = {}) {
  const auto text = co_await send_for_text(api, route, std::move(headers));
  if constexpr (std::is_void_v<T>)
    co_return text ? ApiResult<void>() : std::unexpected(text.error());
  else
    co_return read_answer<T>(text);
}

void add_headers(Request&, std::string_view reason, std::string_view context);  // for Call::reason and Call::context

}
