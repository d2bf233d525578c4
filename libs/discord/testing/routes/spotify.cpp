/*
 * Stands in for Spotify's player: it hands out access tokens for linked accounts and answers the
 * playback requests made with them. A request under /v1 finds its person by the bearer token, and
 * through the person the player, which lives in the world's state. No clock runs in the
 * background. A player holds a position and the moment when it was right, and player_of works out
 * the present one at each request. A person needs a linked connection before these requests can
 * work, while play_on_spotify sets a player going without one.
 */
#include "discord/testing/spotify.h"

#include <chrono>

#include <fmt/format.h>

#include "base/json/parse.h"
#include "base/text/strings.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::list, json::object, json::Value;

struct Song {
  const char *id, *title, *artist;
  int64_t length_ms;
};
// A player's track is an index into this list, so the order decides what comes next, and after the
// last song the first one follows.
constexpr Song SONGS[] = {{"sourdough", "Slow Sourdough", "The Proofing Drawer", 214'000},
                          {"kettle", "Kettle Song", "Marmalade Choir", 187'000},
                          {"crumbs", "Crumbs on the Counter", "Ida Whisk", 243'000}};

struct Players {
  std::map<Snowflake, SpotifyPlayer> by_person;
};

int64_t now_ms() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

// Null if no account is linked. The pointer leads into the person's own list, so don't hold it
// while connections are added or removed.
Value* connection_of(Person& person) {
  for (Value& linked : person.collections["connections"])
    if (linked["type"].text() == "spotify") return &linked;
  return nullptr;
}

// The token is kept twice: player_of compares requests with the one in the documents, and the
// connection shows it to its owner. Drawing a new one makes the old one stop working at once.
Value give_token(Person& person, Value& connection) {
  const Value& token = person.documents["spotify_token"] = text::random_hex(12);
  connection.set("access_token", token);
  return token;
}

Answer renew_token(Call& call) {
  Value* const connection = connection_of(*call.me);
  if (!connection) return error(404, "Unknown Connection", 10017);
  return ok(object({{"access_token", give_token(*call.me, *connection)}}));
}

// Sets the position and its moment together, because one means nothing without the other. The
// track wraps round: with three songs, track 3 is track 0 again.
void move_to(SpotifyPlayer& player, size_t track, int64_t position_ms) {
  player.track = track % std::size(SONGS);
  player.position_ms = position_ms;
  player.position_at_ms = now_ms();
}

// The player of the token's owner, brought up to this moment.
SpotifyPlayer& player_of(Call& call) {
  // Without the header this is empty and fits nobody, as the text it is compared with begins with
  // "Bearer".
  const std::string_view given = net::find_header(call.request.headers, "authorization").value_or("");
  for (auto& [id, person] : call.world.people) {
    if (!connection_of(person) || given != fmt::format("Bearer {}", person.documents["spotify_token"].text())) continue;
    SpotifyPlayer& player = spotify_player(call.world, person);
    // Without a track there is nothing to move, and while paused the stored position still holds.
    if (!player.track || !player.is_playing) return player;
    // Adds the time since the last update: 60000 stored 5000 ms ago becomes 65000. The moment is
    // renewed as well, so that those 5000 aren't counted again.
    move_to(player, *player.track, player.position_ms + now_ms() - player.position_at_ms);
    // A finished song gives way to the start of the next one. Kettle Song at 187000 or beyond
    // becomes Crumbs on the Counter at 0, and counting goes on from this request.
    if (player.position_ms >= SONGS[*player.track].length_ms) move_to(player, *player.track + 1, 0);
    return player;
  }
  // Ends the request, so no player has to be returned here.
  refuse(401, "The access token expired");
}

// Active means that a track is loaded, even if it is paused.
Value device(const SpotifyPlayer& player) {
  return object({{"id", "radio"},
                 {"name", "Kitchen Radio"},
                 {"type", "Speaker"},
                 {"is_active", player.track.has_value()},
                 {"volume_percent", player.volume},
                 {"supports_volume", true}});
}

Answer state(Call& call) {
  const SpotifyPlayer& player = player_of(call);
  // Has to come before the song is looked up, since there is no index without a track.
  if (!player.track) return done();
  const Song& song = SONGS[*player.track];
  const Value item =
      object({{"id", song.id},
              {"name", song.title},
              {"duration_ms", song.length_ms},
              {"artists", list({object({{"id", "1"}, {"name", song.artist}})})},
              {"album", object({{"id", "2"}, {"name", "Sunday Breakfast"}, {"images", list()}})},
              {"external_urls", object({{"spotify", fmt::format("https://open.spotify.com/track/{}", song.id)}})}});
  return ok(object({{"device", device(player)},
                    {"repeat_state", player.repeat},
                    {"shuffle_state", player.shuffle},
                    {"progress_ms", player.position_ms},
                    {"is_playing", player.is_playing},
                    {"currently_playing_type", "track"},
                    {"item", item}}));
}

Answer devices(Call& call) {
  return ok(object({{"devices", list({device(player_of(call))})}}));
}

Answer transfer(Call& call) {
  SpotifyPlayer& player = player_of(call);
  // Only a list with exactly this one id will do, the same id that device reports.
  if (call.body["device_ids"] != list({"radio"})) return error(404, "Device not found");
  // This gives a player without a track its first one, which control insists on. A player that has
  // a track keeps it and its position.
  move_to(player, player.track.value_or(0), player.position_ms);
  player.is_playing = call.body["play"].boolean();
  return done();
}

// Without a context or songs in the body, this resumes the current track where it stopped. The
// player must have a track already, which control checks.
void play(SpotifyPlayer& player, const Value& body) {
  // Renews the moment. During a pause it grows old, and the next request would otherwise count the
  // whole pause as time played.
  move_to(player, *player.track, player.position_ms);
  // Whatever the context is, it begins with the first song.
  if (body.has("context_uri")) move_to(player, 0, 0);
  // Counts only if "uris" names exactly one song of the list; otherwise the track stays. Coming
  // after the context, it wins if both are given. Without a position the song starts at 0.
  for (size_t place = 0; place < std::size(SONGS); ++place)
    if (body["uris"] == list({fmt::format("spotify:track:{}", SONGS[place].id)}))
      move_to(player, place, int64_t(body["position_ms"].integer().value_or(0)));
  player.is_playing = true;
}

Answer control(Call& call) {
  // The position is up to date after this call, which is why a pause only has to clear the flag.
  SpotifyPlayer& player = player_of(call);
  if (!player.track) return error(404, "Player command failed: No active device found");
  // Reads the query text as JSON. A missing value or one like "abc" gives no integer and is
  // refused.
  const auto number = [&](std::string_view name) {
    const auto given = json::parse(call.query(name)).value_or(Value()).integer();
    if (!given) refuse(400, "Required parameter missing");
    return *given;
  };
  const std::string what = fmt::format("{} {}", call.request.method, call.parts[0]);
  // The method is part of each name, so "POST play" ends in the 405. "POST previous" adds the
  // number of songs less one, because the track is unsigned and can't go below 0: from track 0 it
  // is 0 + 3 - 1 = 2, the last song.
  if (what == "PUT play")
    play(player, call.body);
  else if (what == "PUT pause")
    player.is_playing = false;
  else if (what == "POST next")
    move_to(player, *player.track + 1, 0);
  else if (what == "POST previous")
    move_to(player, *player.track + std::size(SONGS) - 1, 0);
  else if (what == "PUT seek")
    move_to(player, *player.track, int64_t(number("position_ms")));
  else if (what == "PUT shuffle")
    player.shuffle = call.query("state") == "true";
  else if (what == "PUT repeat")
    player.repeat = call.query("state");
  else if (what == "PUT volume")
    player.volume = number("volume_percent");
  else
    return error(405, "Method not allowed");
  return done();
}

Answer playlists(Call& call) {
  // Called only for its check of the token; the playlists are the same for everyone.
  player_of(call);
  return ok(object({{"items", list({object({{"id", "baking"}, {"name", "Baking Day"}, {"public", true}}),
                                    object({{"id", "midnight"}, {"name", "Midnight Snacks"}, {"public", false}})})}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/users/@me/connections/spotify/:/access-token", renew_token},
    {"GET", "/v1/me/player", state, true},
    {"GET", "/v1/me/player/currently-playing", state, true},
    {"GET", "/v1/me/player/devices", devices, true},
    {"PUT", "/v1/me/player", transfer, true},
    {"PUT", "/v1/me/player/:", control, true},
    {"POST", "/v1/me/player/:", control, true},
    {"GET", "/v1/me/playlists", playlists, true},
    {"GET", "/v1/users/:/playlists", playlists, true},
};
// clang-format on

}

// Creates the player at the first request for it. The reference stays good when players are added
// for other people, as a std::map doesn't move its entries.
SpotifyPlayer& spotify_player(World& world, const Person& person) {
  return world.state<Players>().by_person[person.id];
}

// Starts playback directly, without the token and the transfer that a client needs. A track beyond
// the list wraps round.
void play_on_spotify(World& world, const Person& person, size_t track, int64_t position_ms) {
  SpotifyPlayer& player = spotify_player(world, person);
  move_to(player, track, position_ms);
  player.is_playing = true;
}

void connect_spotify(World& world, Person& person) {
  Value& connection = person.collections["connections"].emplace_back(object({{"type", "spotify"},
                                                                             {"id", person.name},
                                                                             {"name", person.name},
                                                                             {"verified", true},
                                                                             {"revoked", false},
                                                                             {"visibility", 1},
                                                                             {"show_activity", true}}));
  // Comes before the dispatch, so that a client which reacts to it finds the connection with its
  // token.
  give_token(person, connection);
  world.tell(person.id, "USER_CONNECTIONS_UPDATE", object({{"user_id", person.id}}));
}

// The connection still shows the former token, but requests with it now get a 401 until
// renew_token draws another.
void expire_spotify_token(Person& person) {
  person.documents["spotify_token"] = "expired";
}

// Sets only what others see in the presence. It links no account and starts no player, so the song
// shown here doesn't move on.
void furnish_listener(World& world) {
  Person& cleo = *world.person_by_name("cleo");
  const Song& song = SONGS[1];
  cleo.presence.set("activities", list({object({{"type", 2},
                                                {"name", "Spotify"},
                                                {"details", song.title},
                                                {"state", song.artist},
                                                {"sync_id", song.id},
                                                {"party", object({{"id", "spotify:" + to_string(cleo.id)}})}})}));
}

extern const Subject SPOTIFY{.routes = ROUTES};

}
