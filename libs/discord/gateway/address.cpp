#include "discord/gateway/address.h"

#include <fmt/format.h>

#include "base/log.h"
#include "base/text/url.h"
#include "discord/addresses.h"
#include "discord/api/fingerprint.h"
#include "discord/api/send_route.h"
#include "discord/api/server.h"
#include "discord/routes/account.h"

namespace discord::gateway {
namespace {

using std::chrono::milliseconds;

constexpr std::string_view FORM = "v=9&encoding=json&compress=zlib-stream";

std::unexpected<base::Error> unreached(std::string_view why) {
  return std::unexpected(base::Error{fmt::format("couldn't reach Discord ({})", why)});
}

// Empty: the address isn't the service's own, and must not be given the login.
std::string address_named(std::string_view named) {
  auto url = text::parse_url(named);
  if (!url || url->scheme != "wss" ||
      !('.' + url->host.value_or("")).ends_with(fmt::format(".{}", addresses::GATEWAY_DOMAIN)))
    return {};
  url->query = FORM;
  return to_string(*url);
}

net::Task<Result<std::string>> find_gateway(std::string server, milliseconds limit) {
  if (!server::is_service_itself(server))
    co_return fmt::format("ws{}/gateway?{}", server.substr(4), FORM);  // http becomes ws, https wss
  const auto answer = co_await net::within(limit, http::send(http::ApiClient({}, server), routes::gateway_address()));
  if (!answer) co_return unreached("no answer");
  if (!*answer) co_return std::unexpected(answer->error());
  std::string address = address_named((**answer)["url"].text());
  if (address.empty()) co_return unreached("it names no gateway of its own");
  co_return address;
}

net::Task<Result<net::WebSocket>> connect(std::string address, milliseconds limit) {
  net::Headers headers{{"User-Agent", fingerprint::user_agent()},
                       {"Accept-Language", fingerprint::accept_language()},
                       {"Origin", std::string(addresses::WEB)}};
  auto socket = co_await net::within(limit, net::open_websocket(std::move(address), std::move(headers)));
  if (!socket) co_return unreached("no answer");
  if (!*socket) co_return unreached(socket->error().text);
  co_return std::move(*socket);
}

}

void take_resume_address(Addresses& addresses, std::string_view named) {
  addresses.resuming = server::is_service_itself(addresses.server) ? address_named(named) : "";
}

net::Task<Result<net::WebSocket>> open_connection(std::shared_ptr<Addresses> addresses, bool resumes,
                                                  milliseconds limit) {
  if (resumes && !addresses->resuming.empty()) {
    auto socket = co_await connect(addresses->resuming, limit);
    if (socket) co_return socket;
    log::info("discord::gateway", "gateway: the address for resuming fails: {}", socket.error().text);
  }
  if (addresses->usual.empty()) {
    auto found = co_await find_gateway(addresses->server, limit);
    if (!found) co_return std::unexpected(found.error());
    addresses->usual = std::move(*found);
  }
  auto socket = co_await connect(addresses->usual, limit);
  if (!socket) addresses->usual.clear();  // it may have moved
  co_return socket;
}

}
