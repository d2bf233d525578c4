#include "discord/gateway/protocol.h"

#include <algorithm>
#include <utility>

#include <zlib.h>

#include "base/json/reader.h"
#include "base/text/utf8.h"

namespace discord::gateway {

using std::chrono::milliseconds, std::chrono::steady_clock;
using namespace std::chrono_literals;

namespace {

// Returns the last member's value: everything up to the brace that closes the payload.
std::string_view rest_after(std::string_view key, std::string_view payload) {
  const size_t colon = payload.find(':', size_t(key.data() - payload.data()) + key.size());
  return payload.substr(colon + 1, payload.rfind('}') - colon - 1);
}

}

Result<Envelope> read_envelope(std::string_view payload) {
  if (!text::is_utf8(payload)) return std::unexpected(base::Error{"invalid UTF-8"});
  Envelope envelope;
  json::Reader reader(payload);
  for (json::Members member(reader); member.next();) {
    if (member.key == "op") {
      read(reader, envelope.op);
    } else if (member.key == "s") {
      read(reader, envelope.s);
    } else if (member.key == "d" && envelope.t == "READY" && envelope.s && envelope.op == OP_DISPATCH) {
      envelope.d = rest_after(member.key, payload);
      envelope.d_is_checked = false;
      return envelope;
    } else if (member.key == "d") {
      envelope.d = reader.raw();
    } else if (member.key == "t") {
      // Names have no escapes, so the text between the quotes is the name.
      const std::string_view name = reader.raw();
      if (name.starts_with('"')) envelope.t = name.substr(1, name.size() - 2);
    }
  }
  if (!reader.finish()) return std::unexpected(base::Error{reader.error()});
  if (envelope.op < 0) return std::unexpected(base::Error{"no \"op\""});
  return envelope;
}

struct Inflater {
  Inflater() { inflateInit(&stream); }
  ~Inflater() { inflateEnd(&stream); }
  Inflater(const Inflater&) = delete;
  z_stream stream{};
};

namespace {

constexpr size_t MOST_WAITING = size_t(64) << 20, MOST_INFLATED = size_t(128) << 20;
constexpr std::string_view FLUSHED("\x00\x00\xFF\xFF", 4);

Result<std::string> inflate_all(z_stream& stream, std::string& compressed) {
  constexpr size_t USUAL_RATIO = 6, SMALLEST = 4096;
  std::string inflated;
  stream.next_in = reinterpret_cast<Bytef*>(compressed.data());
  stream.avail_in = uInt(compressed.size());
  size_t size = 0;
  do {
    inflated.resize(std::max({size * 2, compressed.size() * USUAL_RATIO, SMALLEST}));
    stream.next_out = reinterpret_cast<Bytef*>(inflated.data() + size);
    stream.avail_out = uInt(inflated.size() - size);
    const int code = ::inflate(&stream, Z_SYNC_FLUSH);
    size = inflated.size() - stream.avail_out;
    // No progress only means that there was nothing left to do.
    if (code != Z_OK && code != Z_BUF_ERROR) return std::unexpected(base::Error{"broken compression"});
    if (size > MOST_INFLATED) return std::unexpected(base::Error{"too long a payload"});
  } while (stream.avail_out == 0);
  inflated.resize(size);
  return inflated;
}

}

ZlibStream::ZlibStream() : inflater_(std::make_shared<Inflater>()) {}

Result<std::optional<std::string>> ZlibStream::feed(std::string_view message) {
  if (waiting_.size() + message.size() > MOST_WAITING) return std::unexpected(base::Error{"too long a payload"});
  waiting_ += message;
  if (!waiting_.ends_with(FLUSHED)) return std::nullopt;
  std::string compressed = std::exchange(waiting_, {});  // an emptied string would keep READY's memory
  auto payload = inflate_all(inflater_->stream, compressed);
  if (!payload) return std::unexpected(payload.error());
  return std::move(*payload);
}

After after_close(std::optional<uint16_t> code) {
  switch (code.value_or(0)) {
  case 4004:
    return After::Reject;
  case 4001:
  case 4003:
  case 4005:
  case 4007:
  case 4009:
    return After::Identify;
  case 4010:
  case 4011:
  case 4012:
  case 4013:
  case 4014:
  case 4015:
    return After::Stop;
  default:
    return After::Resume;
  }
}

milliseconds reconnect_pause(uint32_t attempt, double random) {
  if (attempt == 0) return 0ms;
  constexpr double LONGEST = 60, LAST_DOUBLING = 7;
  const double seconds = std::min(LONGEST, std::exp2(std::min<double>(attempt, LAST_DOUBLING) - 1));
  return milliseconds(int64_t(seconds * 1000 * (0.75 + random / 2)));
}

namespace {

using Times = std::deque<steady_clock::time_point>;

milliseconds time_left(Times& times, size_t most, milliseconds window, steady_clock::time_point now) {
  while (!times.empty() && times.front() + window <= now) times.pop_front();
  if (times.size() < most) return 0ms;
  return std::chrono::ceil<milliseconds>(times[times.size() - most] + window - now);
}

// A line lets `at_once` commands through at once, then one each time `between` has passed.
milliseconds wait_for_turn(steady_clock::time_point& next, int at_once, milliseconds between,
                           steady_clock::time_point now) {
  const auto earliest = next - (at_once - 1) * between;
  if (now < earliest) return std::chrono::ceil<milliseconds>(earliest - now);
  next = std::max(next, now) + between;
  return 0ms;
}

}

Line line_of(const json::Value& command) {
  switch (command["op"].integer().value_or(0)) {
  case OP_MEMBERS:
    return command["d"].has("query") ? Line::Searches : Line::Details;
  case OP_SOUNDS:
    return Line::Details;
  case OP_SUBSCRIBE:
    return Line::Subscriptions;
  default:
    return Line::Actions;
  }
}

// The service closes the connection at 120 payloads a minute, heartbeats among them.
milliseconds CommandWindow::wait_before(Line line, Time now) {
  constexpr size_t MOST = 100, KEPT_FOR_ACTIONS = 20;
  constexpr int AT_ONCE = 10;
  constexpr milliseconds BETWEEN[LINES] = {0s, 0s, 2s, 1s};
  milliseconds wait = time_left(commands_, line == Line::Actions ? MOST : MOST - KEPT_FOR_ACTIONS, 60s, now);
  if (wait == 0ms) wait = wait_for_turn(next_in_line_[size_t(line)], AT_ONCE, BETWEEN[size_t(line)], now);
  if (wait == 0ms) commands_.push_back(now);
  return wait;
}

milliseconds CommandWindow::wait_before_presence(Time now) {
  constexpr size_t MOST = 5;
  milliseconds wait = time_left(presences_, MOST, 20s, now);
  if (wait == 0ms) wait = wait_before(Line::Actions, now);
  if (wait == 0ms) presences_.push_back(now);
  return wait;
}

milliseconds CommandWindow::wait_before_heartbeat(Time now) {
  constexpr size_t MOST = 20;
  const milliseconds wait = time_left(heartbeats_, MOST, 60s, now);
  if (wait == 0ms) heartbeats_.push_back(now);
  return wait;
}

milliseconds CommandWindow::wait_before_question(Time now) {
  return wait_for_turn(next_question_, 4, 5s, now);
}

namespace {

bool join_subscriptions(json::Value& waiting, const json::Value& later) {
  constexpr size_t MOST_SERVERS = 15;  // some 4 KB
  json::Value joined = waiting["subscriptions"];
  for (const auto& [guild, wishes] : later["subscriptions"].members()) {
    json::Value all = joined[guild];
    // A client that gives up a member list and comes back gets it anew only if the service hears of both steps. So
    // these two commands aren't joined.
    const bool was_given_up = all.has("channels") && all["channels"].members().empty();
    if (was_given_up && !wishes["channels"].members().empty()) return false;
    for (const auto& [name, wish] : wishes.members()) all.set(name, wish);
    joined.set(guild, std::move(all));
  }
  if (joined.members().size() > MOST_SERVERS) return false;
  waiting = json::object({{"subscriptions", std::move(joined)}});
  return true;
}

bool join_people(json::Value& waiting, const json::Value& later) {
  constexpr size_t MOST_PEOPLE = 100;  // the service looks up this many at once
  json::Value people = waiting["user_ids"];
  const auto more = later["user_ids"].items();
  if (waiting["guild_id"] != later["guild_id"] || people.items().empty() || more.empty() ||
      people.items().size() + more.size() > MOST_PEOPLE)
    return false;
  for (const json::Value& person : more) people.push(person);
  waiting.set("user_ids", std::move(people));
  return true;
}

}

bool join(json::Value& waiting, const json::Value& later) {
  json::Value both = waiting["d"];
  const json::Value& d = later["d"];
  switch (line_of(later)) {
  case Line::Actions:
    return false;
  case Line::Searches:  // the user has typed on: only the latest search counts
    if (both["guild_id"] != d["guild_id"]) return false;
    both = d;
    break;
  case Line::Details:
    if (!join_people(both, d)) return false;
    break;
  case Line::Subscriptions:
    if (!join_subscriptions(both, d)) return false;
    break;
  }
  waiting.set("d", std::move(both));
  return true;
}

json::Value identify(std::string token, json::Value properties, json::Value presence) {
  // The form of READY and the dispatches: notes singly, settings as protobuf, users listed once, a supplement ...
  constexpr int CAPABILITIES = 29497;
  return json::object({{"token", std::move(token)},
                       {"capabilities", CAPABILITIES},
                       {"properties", std::move(properties)},
                       {"presence", std::move(presence)},
                       {"compress", false},
                       {"client_state", json::object({{"guild_versions", json::object({})}})}});
}

}
