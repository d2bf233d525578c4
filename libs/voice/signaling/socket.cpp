/*
 * Opens the websocket to a voice server, with a number of tries, a time limit and error texts that
 * depend on the role and on whether a session is resumed. Each try waits its pause, then races the
 * opening against the limit. The first socket that opens is returned; otherwise the last try
 * decides the error.
 */
#include "voice/signaling/socket.h"

#include <algorithm>
#include <span>

#include "base/log.h"
#include "voice/signaling/messages.h"

namespace voice::signaling {
namespace {

using namespace std::chrono_literals;

constexpr const char* WEB_ORIGIN = "https://discord.com";
constexpr std::chrono::milliseconds PAUSES[]{0ms, 500ms, 2s, 5s};  // before each try

struct Patience {
  size_t tries;
  std::chrono::seconds limit;  // of one try
  const char *failed, *timed_out;
};
constexpr Patience OF_CALL{4, 10s, "Voice connection failed", "Voice connection timed out"};
constexpr Patience OF_RESUME{4, 10s, "Voice resume failed; rejoin the call", "Voice resume timed out; rejoin the call"};
constexpr Patience OF_STREAM{1, 15s, "Stream connection failed", "Stream connection timed out"};

// One control character other than a tab drops both headers, since a line break could end the
// header early. The byte is unsigned so that those from 0x80 up don't count as below 0x20.
net::Headers headers_for(const std::optional<std::string>& user_agent) {
  const auto is_control = [](uint8_t c) { return (c < 0x20 && c != '\t') || c == 0x7F; };
  if (!user_agent || std::ranges::any_of(*user_agent, is_control)) return {};
  return {{"user-agent", *user_agent}, {"origin", WEB_ORIGIN}};
}

}

net::Task<Result<net::WebSocket>> connect_with_retry(Role role, bool is_resume, std::string url,
                                                     std::optional<std::string> user_agent) {
  const Patience patience = role != Role::Call ? OF_STREAM : is_resume ? OF_RESUME : OF_CALL;
  const char* why = nullptr;
  // A call can take 7.5 s of pauses plus four limits of 10 s, 47.5 s in all. The number of tries
  // must be from 1 to 4: more would overrun PAUSES, and none would leave why null.
  for (const auto pause : std::span(PAUSES).first(patience.tries)) {
    co_await net::sleep(pause);
    auto socket =
        co_await net::within(patience.limit, net::open_websocket(url, headers_for(user_agent), LONGEST_MESSAGE));
    // The outer result is empty on a timeout, the inner one holds the failure to connect.
    if (socket && *socket) co_return std::move(**socket);
    why = socket ? patience.failed : patience.timed_out;
    log::warn("talverno::voice", "voice: no connection to {}: {}", url, socket ? socket->error().text : "timed out");
  }
  co_return refusal(why);
}

}
