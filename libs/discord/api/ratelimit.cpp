#include "discord/api/ratelimit.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <unordered_map>

#include "base/text/strings.h"

namespace discord::ratelimit {

using std::chrono::steady_clock, std::chrono::milliseconds;
using namespace std::chrono_literals;

namespace {

bool is_id(std::string_view part) {
  return !part.empty() && std::ranges::all_of(part, [](char c) { return c >= '0' && c <= '9'; });
}

// The service counts its limits for each of these separately.
bool has_own_limits(std::string_view part) {
  return part == "channels" || part == "guilds" || part == "webhooks";
}

// The part after these differs from request to request, though it isn't a number.
bool precedes_free_text(std::string_view part) {
  return part == "reactions" || part == "invites" || part == "templates" || part == "interactions" ||
         part == "gift-codes";
}

double number_in(const http::Headers& answer, std::string_view name, double otherwise) {
  const auto text = net::find_header(answer, name);
  if (!text) return otherwise;
  double number = otherwise;
  std::from_chars(text->data(), text->data() + text->size(), number);
  return std::isfinite(number) ? std::clamp(number, 0.0, 1e6) : otherwise;
}

milliseconds seconds(double count) {
  return milliseconds(int64_t(count * 1000));
}

}

std::string route_key(http::Method method, std::string_view path) {
  std::string key(name_of(method));
  key += ' ';
  std::string_view before;
  bool names_owner = false;
  for (const std::string_view part : text::split(path.substr(0, path.find('?')), '/')) {
    if (part.empty()) continue;
    key += '/';
    if (is_id(part) && has_own_limits(before) && !names_owner) {
      key += part;
      names_owner = true;
    } else {
      key += is_id(part) ? ":id" : precedes_free_text(before) ? ":x" : part;
    }
    before = part;
  }
  return key;
}

struct LimitState {
  struct Bucket {
    uint32_t limit = 0, left = 0;  // requests in a window; 0: unknown
    steady_clock::duration window{};
    steady_clock::time_point reopens, stopped_until, slow_until;
    net::Turn waiting;
    net::Queue<bool> slow_mode_ended;  // rung if it ends early
  };

  std::shared_ptr<Bucket> bucket(const std::string& route) {
    auto& bucket = routes[route];
    if (!bucket) bucket = std::make_shared<Bucket>();
    return bucket;
  }

  std::unordered_map<std::string, std::shared_ptr<Bucket>> routes;
  std::unordered_map<std::string, std::weak_ptr<Bucket>> shared;                // by the service's name for it
  std::unordered_map<std::string, steady_clock::time_point> slow_mode_changes;  // by channel, the latest
  const std::shared_ptr<Bucket> all_routes = std::make_shared<Bucket>();
};

namespace {

// Takes one request out of the window, or returns how long to wait for the next.
steady_clock::duration take(LimitState::Bucket& bucket, steady_clock::time_point now) {
  if (const auto opens = std::max(bucket.stopped_until, bucket.slow_until); now < opens) return opens - now;
  if (now >= bucket.reopens) {
    bucket.left = bucket.limit;
    if (bucket.limit == 0) return {};
    bucket.reopens = now + bucket.window;
  }
  if (bucket.left == 0) return bucket.reopens - now;
  --bucket.left;
  return {};
}

// Returns "/channels/1" for "GET /channels/1/messages/:id". A limit that the service names holds for each of these
// separately.
std::string_view owner_of(std::string_view route) {
  const size_t id = route.find_first_of("0123456789");
  return id == route.npos ? std::string_view() : route.substr(0, route.find('/', id)).substr(route.find('/'));
}

net::Task<std::optional<Place>> wait_for(std::shared_ptr<LimitState::Bucket> bucket) {
  constexpr milliseconds CLOCKS_DIFFER = 100ms;
  const Place turn = co_await bucket->waiting.take();
  for (bool has_waited = false;; has_waited = true) {
    const auto time = take(*bucket, steady_clock::now());
    if (time <= 0ms) co_return has_waited ? turn : nullptr;
    if (time > LONGEST_WAIT) co_return std::nullopt;
    co_await net::within(std::chrono::ceil<milliseconds>(time) + CLOCKS_DIFFER, bucket->slow_mode_ended.pop());
  }
}

net::Task<std::optional<Place>> wait_for_both(std::shared_ptr<LimitState> state, std::string route) {
  const auto place = co_await wait_for(state->bucket(route));
  const auto place_among_all = place ? co_await wait_for(state->all_routes) : std::nullopt;
  if (!place_among_all) co_return std::nullopt;
  co_return std::make_shared<std::pair<Place, Place>>(*place, *place_among_all);
}

}

RouteLimits::RouteLimits() : state_(std::make_shared<LimitState>()) {}

net::Task<std::optional<Place>> RouteLimits::wait(std::string route) {
  return wait_for_both(state_, std::move(route));
}

milliseconds RouteLimits::closed_for(const std::string& route) const {
  const auto bucket = state_->bucket(route);
  const bool is_full = bucket->limit > 0 && bucket->left == 0;
  const auto opens = std::max({state_->all_routes->stopped_until, bucket->stopped_until, bucket->slow_until,
                               is_full ? bucket->reopens : steady_clock::time_point{}});
  return std::max(std::chrono::ceil<milliseconds>(opens - steady_clock::now()), 0ms);
}

void RouteLimits::learn(const std::string& route, const http::Headers& answer) {
  auto bucket = state_->bucket(route);
  if (const auto name = net::find_header(answer, "x-ratelimit-bucket")) {
    auto& shared = state_->shared[std::string(*name) + std::string(owner_of(route))];
    if (const auto known = shared.lock())
      state_->routes[route] = bucket = known;
    else
      shared = bucket;
  }
  const double left = number_in(answer, "x-ratelimit-remaining", -1);
  if (left < 0) return;
  const auto now = steady_clock::now();
  const auto time = seconds(number_in(answer, "x-ratelimit-reset-after", 0));
  const bool same_window = now < bucket->reopens;
  bucket->limit = std::max(1u, uint32_t(number_in(answer, "x-ratelimit-limit", 1)));
  // The smaller number counts: answers overtake each other, and some requests are still on their way.
  bucket->left = same_window ? std::min(bucket->left, uint32_t(left)) : uint32_t(left);
  bucket->window = std::max<steady_clock::duration>(bucket->window, time);
  bucket->reopens = now + time;
}

void RouteLimits::stop(const std::string& route, milliseconds time, bool all_routes) {
  auto& until = (all_routes ? state_->all_routes : state_->bucket(route))->stopped_until;
  until = std::max<steady_clock::time_point>(until, steady_clock::now() + time);
}

void RouteLimits::slow_down(const std::string& route, milliseconds time, steady_clock::time_point asked) {
  const auto changed = state_->slow_mode_changes.find(std::string(owner_of(route)));
  if (changed == state_->slow_mode_changes.end() || changed->second < asked)
    state_->bucket(route)->slow_until = steady_clock::now() + time;
}

void RouteLimits::slow_mode_changed(std::string_view channel) {
  const auto now = steady_clock::now();
  state_->slow_mode_changes[std::string(channel)] = now;
  for (const auto& [route, bucket] : state_->routes) {
    if (owner_of(route) != channel) continue;
    if (now < bucket->slow_until) bucket->slow_mode_ended.push(true);
    bucket->slow_until = {};
  }
}

milliseconds HistoryPacer::next_wait(steady_clock::time_point now) {
  double wait = 0;
  for (Bucket* bucket : {&burst_, &sustained_}) {
    const double passed = std::max(0.0, std::chrono::duration<double>(now - bucket->updated).count());
    bucket->tokens = std::min(bucket->capacity, bucket->tokens + passed * bucket->per_second) - 1;
    bucket->updated = now;
    wait = std::max(wait, -bucket->tokens / bucket->per_second);
  }
  return seconds(wait);
}

}
