/*
 * Talks to Spotify's web API with an access token that Discord hands out for the user's linked
 * account. Calls to Spotify go through request(), which gets a token from fetch_token() and
 * replaces it once if the answer is 401; accepted() then turns the status into a value or a
 * readable error. Copies of a Client share one Tokens object, so a token found or refused in one
 * call counts in the others, and it may change while a call waits at a co_await.
 */
#include "discord/spotify/client.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <span>

#include <fmt/format.h>

#include "base/json/parse.h"
#include "base/log.h"
#include "base/text/encodings.h"
#include "base/text/url.h"
#include "discord/api/reqlog.h"
#include "discord/api/send_route.h"
#include "discord/api/server.h"
#include "discord/routes/account.h"
#include "discord/routes/connections.h"
#include "discord/spotify/readers.h"
#include "net/http_client.h"

namespace discord::spotify {

struct Tokens {
  std::string account;  // the user's id at Spotify
  std::string current;  // empty: none is known
  std::string refused;  // has run out, though the list of connections may still name it
};

namespace {

using enum http::Method;
using json::object, json::Value;

constexpr const char* RECONNECT = "Reconnect Spotify in Settings → Connections.";

struct Request {
  http::Method method = Get;
  std::string path;
  Value body{};
};

struct Answer {
  int status = 0;
  Value body;
};

struct Refusal {
  int status;
  const char* text;
};

constexpr Refusal STATE_REFUSALS[] = {{429, "Spotify asked TalVerno to slow down; trying again shortly."}};
constexpr Refusal CONTROL_REFUSALS[] = {
    {403, "Spotify only lets Premium accounts be controlled from other apps."},
    {404, "Spotify isn't open on any of your devices. Open the Spotify app on your PC, then try again."},
    {429, "Spotify asked TalVerno to slow down. Try again in a moment."},
};
constexpr Refusal LISTEN_ALONG_REFUSALS[] = {
    {403, "Listen Along needs Spotify Premium."},
    {404, "Open Spotify on one of your devices first, then try again."},
};

std::unexpected<base::Error> failed(std::string text) {
  return std::unexpected(base::Error{std::move(text)});
}

// A stand-in gets the token, so it must be on this machine.
std::string api_root() {
  // Read anew for each request. A value that can't be normalised or that names another machine is
  // passed over without an error.
  const char* const named = std::getenv("TALVERNO_SPOTIFY_API");
  const auto stand_in = server::normalised(named ? named : "");
  return stand_in && text::is_loopback(*text::parse_url(*stand_in)->host) ? *stand_in : "https://api.spotify.com/v1";
}

// The account's entry for Spotify, whose token is kept. Null: there is none.
net::Task<Result<Value>> find_connection(Client client) {
  const auto connections = co_await send(client.api, routes::connections());
  if (!connections) co_return failed(connections.error().text);
  const auto all = connections->items();
  const auto found = std::ranges::find(all, "spotify", [](const Value& linked) { return linked["type"].text(); });
  const Value connection = found == all.end() ? Value() : *found;
  Tokens& tokens = *client.tokens;
  const std::string_view token = connection["access_token"].text();
  tokens.account = connection["id"].text();
  // The list may still give the token that Spotify just refused. Leaving current empty then makes
  // fetch_token() ask for a renewal instead of using it again.
  tokens.current = token == tokens.refused ? "" : token;
  co_return connection;
}

// Tries the remembered token, then the one in the connections, then a renewal. The connections
// come before the renewal because that needs the account id. A failed renewal isn't reported by
// itself but ends in the advice to reconnect.
net::Task<Result<std::string>> fetch_token(Client client) {
  Tokens& tokens = *client.tokens;
  if (!tokens.current.empty()) co_return tokens.current;
  const auto connection = co_await find_connection(client);
  if (!connection) co_return failed(connection.error().text);
  if (connection->is_null()) co_return failed("Connect Spotify to your account first (Settings → Connections).");
  if (tokens.current.empty()) {
    const auto renewed = co_await send(client.api, routes::renew_access_token("spotify", tokens.account));
    if (renewed) tokens.current = (*renewed)["access_token"].text();
  }
  if (tokens.current.empty()) co_return failed(fmt::format("Discord didn't give a Spotify token. {}", RECONNECT));
  co_return tokens.current;
}

net::Task<Result<Answer>> send_once(Client client, Request request, std::string token) {
  net::HttpRequest sent{.method = std::string(name_of(request.method)),
                        .url = api_root() + request.path,
                        .headers = {{"Authorization", "Bearer " + token}},
                        .stay_on_host = true};
  if (request.method != Get) {  // Spotify wants a length, even of nothing
    sent.body = std::make_shared<std::string>(request.body.is_null() ? "" : to_text(request.body));
    sent.headers.push_back({"Content-Type", "application/json"});
  }
  // Has to come before the send, which moves sent and its URL away.
  const uint64_t row = reqlog::begin(request.method, sent.url, {});
  const auto answer = co_await client.api.plain().send(std::move(sent));
  reqlog::finish(row, answer ? uint16_t(answer->status) : 0, answer ? answer->body.size() : 0);
  if (!answer) co_return failed(fmt::format("couldn't reach Spotify: {}", answer.error().text));
  // Bad JSON isn't an error here but gives a null body, since a command can succeed with an empty
  // answer. Callers judge by the status, and currently_playing() by the null body as well.
  co_return Answer{answer->status, json::parse(answer->body).value_or(Value())};
}

// A token lasts an hour; after a 401 the request is sent once more with a new one.
net::Task<Result<Answer>> request(Client client, Request asked) {
  // A missing token or a failed send ends the loop at once; only a 401 leads to the second pass.
  // After a second 401 that token is retired as well and the loop runs out.
  for (const bool is_retry : {false, true}) {
    const auto token = co_await fetch_token(client);
    if (!token) co_return failed(token.error().text);
    const auto answer = co_await send_once(client, asked, *token);
    if (!answer || answer->status != 401) co_return answer;
    if (!is_retry) log::info("discord::spotify", "token ran out; getting a new one");
    client.tokens->refused = *token;
    // Another call may have renewed the token during the wait. If two calls sent A and the first
    // has already stored B, the second's late 401 must not clear B; its next pass just uses it.
    if (client.tokens->current == *token) client.tokens->current.clear();
  }
  co_return failed(fmt::format("Spotify didn't accept the token. {}", RECONNECT));
}

// Integer division takes 200 to 299 as success, so 204 passes and 304 doesn't. A status that isn't
// in the table gets the general text with its number.
Result<Value> accepted(Result<Answer> answer, std::span<const Refusal> refusals = {}) {
  if (!answer) return failed(answer.error().text);
  if (answer->status / 100 == 2) return std::move(answer->body);
  const auto known = std::ranges::find(refusals, answer->status, &Refusal::status);
  return failed(known != refusals.end() ? known->text : fmt::format("Spotify returned {}", answer->status));
}

// The action must be one that changes playback. Refresh and Playlists trip the assert, and with
// asserts off they become a plain read of the player.
Request player_request(const Action& action) {
  const auto to_player = [](http::Method method, std::string_view suffix, Value body = {}) {
    return Request{method, fmt::format("/me/player{}", suffix), std::move(body)};
  };
  switch (action.kind) {
  case Action::Play:
    return to_player(Put, "/play");
  case Action::Pause:
    return to_player(Put, "/pause");
  case Action::Next:
    return to_player(Post, "/next");
  case Action::Previous:
    return to_player(Post, "/previous");
  case Action::Seek:
    return to_player(Put, fmt::format("/seek?position_ms={}", action.number));
  case Action::Shuffle:
    return to_player(Put, fmt::format("/shuffle?state={}", action.number != 0));
  case Action::Repeat:
    return to_player(Put, fmt::format("/repeat?state={}", repeat_mode(action.text)));
  case Action::Volume:
    // Holds the percentage to 100 at most, so 150 is sent as 100.
    return to_player(Put, fmt::format("/volume?volume_percent={}", std::min<uint64_t>(action.number, 100)));
  case Action::PlayContext:
    return to_player(Put, "/play", object({{"context_uri", action.text}}));
  case Action::Transfer:
    return to_player(Put, "", object({{"device_ids", json::list({action.text})}, {"play", true}}));
  case Action::Refresh:
  case Action::Playlists:
    break;
  }
  assert(!"the action changes nothing");
  return to_player(Get, "");
}

Result<std::vector<Playlist>> playlists_in(Result<Answer> answer) {
  const auto page = accepted(std::move(answer));
  if (!page) return failed(page.error().text);
  return collect_playlists((*page)["items"]);
}

// Drops the answer's body, as only success matters. The span must outlive the waits; the callers
// pass tables that last as long as the program.
net::Task<Result<void>> command(Client client, Request asked, std::span<const Refusal> refusals) {
  const auto answer = accepted(co_await request(client, std::move(asked)), refusals);
  co_return answer ? Result<void>() : failed(answer.error().text);
}

}

Client::Client(http::ApiClient api) : api(std::move(api)), tokens(std::make_shared<Tokens>()) {}

// A failed look at the connections is an error, but a token that can't be had is just false.
net::Task<Result<bool>> shows_activity(Client client) {
  const auto found = co_await find_connection(client);
  if (!found) co_return failed(found.error().text);
  const Value& connection = *found;
  if (connection.is_null() || connection["show_activity"] == Value(false) || connection["revoked"].boolean())
    co_return false;
  co_return (co_await fetch_token(client)).has_value();
}

bool has_token(const Client& client) {
  return !client.tokens->current.empty();
}

net::Task<Result<Value>> currently_playing(Client client) {
  const auto answer = co_await request(client, {Get, "/me/player/currently-playing"});
  // Separates a 200 whose body didn't parse from a success without a body, such as 204, which goes
  // on as a null value.
  if (answer && answer->status == 200 && answer->body.is_null()) co_return failed("Spotify's answer is unreadable");
  co_return accepted(answer);
}

// Stops at the first path that yields a playback. The devices are asked for only when neither
// does, so the result carries either a playback or devices. An error at any step ends the whole
// call.
net::Task<Result<Player>> player_state(Client client) {
  // For some devices, only the second path says what they play.
  for (const char* path : {"/me/player", "/me/player/currently-playing"}) {
    const auto state =
        accepted(co_await request(client, {Get, fmt::format("{}?additional_types=episode", path)}), STATE_REFUSALS);
    if (!state) co_return failed(state.error().text);
    if (auto playback = read_playback(*state)) co_return Player{.playback = std::move(playback)};
  }
  const auto devices = accepted(co_await request(client, {Get, "/me/player/devices"}), STATE_REFUSALS);
  if (!devices) co_return failed(devices.error().text);
  co_return Player{.devices = collect_devices((*devices)["devices"])};
}

net::Task<Result<void>> control(Client client, Action action) {
  return command(client, player_request(action), CONTROL_REFUSALS);
}

net::Task<Result<void>> listen_along(Client client, std::string track, uint64_t position_ms) {
  const Value body = object({{"uris", json::list({"spotify:track:" + track})}, {"position_ms", position_ms}});
  return command(client, {Put, "/me/player/play", body}, LISTEN_ALONG_REFUSALS);
}

net::Task<Result<std::vector<Playlist>>> own_playlists(Client client) {
  const auto answer = co_await request(client, {Get, "/me/playlists?limit=50"});
  // Only an answer with a refusing status leads to the other path. If Spotify couldn't be reached,
  // answer holds an error, which playlists_in() passes on.
  if (answer && answer->status / 100 != 2) co_return co_await profile_playlists(client);
  co_return playlists_in(answer);
}

net::Task<Result<std::vector<Playlist>>> profile_playlists(Client client) {
  // The token isn't used directly: fetching it makes sure that account, needed for the path, has
  // been filled in.
  if (const auto token = co_await fetch_token(client); !token) co_return failed(token.error().text);
  const std::string path = fmt::format("/users/{}/playlists?limit=50", text::percent_encode(client.tokens->account));
  co_return playlists_in(co_await request(client, {Get, path}));
}

}
