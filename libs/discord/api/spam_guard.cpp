#include "discord/api/spam_guard.h"

#include <algorithm>
#include <array>
#include <deque>
#include <functional>
#include <mutex>
#include <set>

namespace discord::spam_guard {
namespace {

using std::chrono::steady_clock, std::chrono::milliseconds;
using namespace std::chrono_literals;

// The limits are well above what a person does, and below what the service is known to flag.
struct Rule {
  size_t most;
  steady_clock::duration within;
  const char* title;
};
constexpr Rule RULES[] = {
    // clang-format off
    {10, 10s, "You're sending messages very fast"},
    {4, 60s, "You're sending the same message to many places"},
    {8, 10min, "You're opening many direct messages"},
    {10, 10min, "You're sending many friend requests"},
    {5, 10min, "You're joining many servers"},
    {20, 20s, "You're reacting very fast"},
    {50, 10min, "Discord is refusing many requests"},
    // clang-format on
};
constexpr size_t CATEGORIES = std::size(RULES);
constexpr const char* TEXT =
    "Discord may take this for spam and limit or flag your account. Wait a little before you go on.";

constexpr size_t MOST_A_SECOND = 40;  // the service allows 50

struct Sent {
  steady_clock::time_point when;
  size_t content;
  Snowflake channel;
};

struct Guard {
  std::mutex mutex;
  std::array<std::deque<steady_clock::time_point>, CATEGORIES> events;
  std::array<steady_clock::time_point, CATEGORIES> warned{};
  std::deque<Sent> sent;
  std::deque<steady_clock::time_point> requests;
  std::vector<Warning> warnings;
};
Guard& the_guard() {
  static Guard& guard = *new Guard;  // the network thread may still ask when the program ends
  return guard;
}

void drop_before(std::deque<steady_clock::time_point>& times, steady_clock::time_point start) {
  while (!times.empty() && times.front() < start) times.pop_front();
}

void warn(Guard& guard, Category category, steady_clock::time_point now) {
  auto& last = guard.warned[size_t(category)];
  if (last != steady_clock::time_point{} && now - last < 1min) return;
  last = now;
  guard.warnings.push_back({category, RULES[size_t(category)].title, TEXT});
}

void count(Guard& guard, Category category, steady_clock::time_point now) {
  const Rule& rule = RULES[size_t(category)];
  auto& times = guard.events[size_t(category)];
  drop_before(times, now - rule.within);
  times.push_back(now);
  if (times.size() >= rule.most) warn(guard, category, now);
}

void count_copies(Guard& guard, Sent sent) {
  const Rule& rule = RULES[size_t(Category::Copies)];
  while (!guard.sent.empty() && guard.sent.front().when < sent.when - rule.within) guard.sent.pop_front();
  guard.sent.push_back(sent);
  std::set<Snowflake> channels;
  for (const Sent& earlier : guard.sent)
    if (earlier.content == sent.content) channels.insert(earlier.channel);
  if (channels.size() >= rule.most) warn(guard, Category::Copies, sent.when);
}

std::optional<Category> category_of(http::Method method, std::string_view path) {
  path = path.substr(0, path.find('?'));
  if (method == http::Method::Post) {
    if (path.starts_with("/channels/") && path.ends_with("/messages")) return Category::Messages;
    if (path == "/users/@me/channels") return Category::DirectMessages;
    if (path == "/users/@me/relationships") return Category::Friends;
    if (path.starts_with("/invites/")) return Category::Servers;
  }
  if (method == http::Method::Put && path.starts_with("/users/@me/relationships/")) return Category::Friends;
  if (method == http::Method::Put && path.contains("/reactions/")) return Category::Reactions;
  return {};
}

// Over the limit, a request waits until the one MOST_A_SECOND places before it is a second old.
milliseconds hold_back(Guard& guard, steady_clock::time_point now) {
  drop_before(guard.requests, now - 1s);
  const size_t count = guard.requests.size();
  const auto when = count < MOST_A_SECOND ? now : guard.requests[count - MOST_A_SECOND] + 1s;
  guard.requests.push_back(std::max(when, now));
  return std::chrono::ceil<milliseconds>(guard.requests.back() - now);
}

}

milliseconds check(std::string_view path, std::optional<Snowflake> channel, std::string_view content) {
  constexpr size_t SHORTEST_COPY = 20;
  const auto now = steady_clock::now();
  Guard& guard = the_guard();
  const std::lock_guard lock(guard.mutex);
  if (channel && content.size() >= SHORTEST_COPY)
    count_copies(guard, {now, std::hash<std::string_view>()(content), *channel});
  return path.ends_with("/attachments") ? 0ms : hold_back(guard, now);
}

void note_answer(http::Method method, std::string_view path, int status) {
  const auto now = steady_clock::now();
  Guard& guard = the_guard();
  const std::lock_guard lock(guard.mutex);
  if (status == 401 || status == 403 || status == 429) count(guard, Category::Refusals, now);
  if (const auto category = category_of(method, path); category && status < 500 && status != 429)
    count(guard, *category, now);
}

void forget() {
  Guard& guard = the_guard();
  const std::lock_guard lock(guard.mutex);
  guard.events = {};
  guard.warned = {};
  guard.sent.clear();
  guard.requests.clear();
}

std::vector<Warning> take_warnings() {
  Guard& guard = the_guard();
  const std::lock_guard lock(guard.mutex);
  return std::exchange(guard.warnings, {});
}

}
