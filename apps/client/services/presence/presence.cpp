/*
 * Gathers what is known of the user and builds from it the JSON that others see. The setters store
 * their part and call send(), which does nothing without a gateway or before set_and_send() has
 * made the session ready. payload() derives everything from the stored state, so changes made
 * earlier show up once sending begins. Two things depend on time: tick_idle() compares the clock
 * with the last activity, and a timer started by apply() ends a status.
 */
#include "services/presence/presence.h"

#include <algorithm>
#include <array>

#include "discord/api/service_clock.h"
#include "services/presence/activity_clock.h"

namespace presence {
namespace {

using discord::http::service_now_ms, discord::model::CustomStatus;

constexpr uint64_t LONGEST_ACTIVE_MS = 600'000;
constexpr std::string_view STATUSES[] = {"dnd", "idle", "invisible", "online"};

enum : uint64_t { PLAYING = 0, CUSTOM = 4 };

// The largest value, so that std::min() of two ends passes over a status that has none.
constexpr uint64_t NEVER = UINT64_MAX;

uint64_t end_of(const std::optional<CustomStatus>& status) {
  return status ? status->expires_at_ms.value_or(NEVER) : NEVER;
}

json::Value custom_status_activity(const CustomStatus& status, const json::Value& emoji) {
  json::Value activity = json::object(
      {{"name", "Custom Status"}, {"type", uint64_t(CUSTOM)}, {"emoji", emoji}, {"metadata", json::object({})}});
  if (!status.text.empty()) activity.set("state", status.text);
  if (status.expires_at_ms) activity.set("timestamps", json::object({{"end", *status.expires_at_ms}}));
  if (status.label) {
    activity.set("details", *status.label);
    activity.set("metadata", json::object({{"label", *status.label}}));
  }
  return activity;
}

int rank(const json::Value& activity) {
  constexpr std::array RANKS{1, 2, 0, 0, 4, 3};  // by type
  // A missing type reads as 6, one past the table, and ranks 0 like an unknown one.
  const uint64_t type = activity["type"].integer().value_or(RANKS.size());
  return type < RANKS.size() ? RANKS[type] : 0;
}

bool has_rich_details(const json::Value& activity) {
  if (activity["type"].integer() == CUSTOM) return false;
  const json::Value& assets = activity["assets"];
  return !assets["large_image"].is_null() || !assets["small_text"].is_null() ||
         std::ranges::any_of(std::array{"details", "party", "secrets", "state"},
                             [&](const char* key) { return !activity[key].is_null(); });
}

// Custom status first, then competing, streaming, playing and the rest; among equals, those with more details and newer
// ones come first.
bool comes_before(const json::Value& activity, const json::Value& other) {
  const auto key = [](const json::Value& value) {
    // Tuples compare from left to right, so age only decides between equal rank and equal detail.
    // Without created_at an activity counts as the oldest.
    return std::tuple(rank(value), has_rich_details(value), value["created_at"].integer().value_or(0));
  };
  return key(activity) > key(other);
}

bool is_playing(const json::Value& activity) {
  return activity["type"].integer() == PLAYING;
}

// Others see only one game at a time: the one with the best description.
void keep_one_game(std::vector<json::Value>& activities) {
  // With fewer than two games the list keeps the order in which payload() built it; sorting
  // happens only when a game has to go.
  if (std::ranges::count_if(activities, is_playing) < 2) return;
  std::ranges::stable_sort(activities, comes_before);
  const auto first = std::ranges::find_if(activities, is_playing);
  // After the sort the first game is the best one. There are at least two, so `first` is never the
  // end.
  activities.erase(std::remove_if(first + 1, activities.end(), is_playing), activities.end());
}

net::Task<> call_at(uint64_t moment, std::function<void()> act) {
  constexpr std::chrono::hours LONGEST_NAP{1};  // somebody may set the clock
  // Reads the clock again after each nap. For a moment three hours ahead it wakes about hourly, so
  // it notices a changed clock within an hour.
  for (uint64_t now = service_now_ms(); now < moment; now = service_now_ms())
    co_await net::sleep(std::min<std::chrono::milliseconds>(LONGEST_NAP, std::chrono::milliseconds(moment - now)));
  act();
}

}

json::Value Presence::begin_session(discord::gateway::Session gateway, std::function<void()> status_expired) {
  gateway_ = std::move(gateway);
  expired_ = std::move(status_expired);
  status_.clear();
  activities_.clear();
  music_.reset();
  // Set before apply(), which keeps the present timeout when an update brings none.
  afk_timeout_s_ = 60;
  ready_ = false;
  // An empty update also drops the old custom status, its emoji and the timer. Whether the user is
  // idle or away is kept.
  apply({});
  return payload(service_now_ms());
}

void Presence::detach() {
  gateway_.reset();
  expired_ = {};
}

void Presence::apply(PresenceUpdate update) {
  status_ = std::move(update.status);
  custom_status_ = std::move(update.custom_status);
  emoji_ = std::move(update.emoji);
  afk_timeout_s_ = update.afk_timeout_s.value_or(afk_timeout_s_);
  // An end of 0 means that the status has none.
  status_end_ = update.status_end ? update.status_end : NEVER;
  // Cleared even if nothing ends in future; otherwise the timer of the former status would stay.
  expiry_ = {};
  if (const uint64_t next = std::min(status_end_, end_of(custom_status_)); next != NEVER)
    expiry_ = net::start(call_at(next, [this] { expire_status(service_now_ms()); }));
}

void Presence::set_and_send(PresenceUpdate update) {
  ready_ = true;
  apply(std::move(update));
  send();
}

void Presence::set_activities(std::vector<json::Value> activities) {
  activities_ = std::move(activities);
  send();
}

void Presence::set_music_activity(std::optional<json::Value> activity) {
  music_ = std::move(activity);
  send();
}

void Presence::send() const {
  if (auto gateway = gateway_; gateway && ready_) gateway->set_presence(payload(service_now_ms()));
}

void Presence::tick_idle(uint64_t now) {
  // Activity later than `now` gives 0 instead of a wrapped, huge time.
  const uint64_t last = last_active_ms(now), idle_for = now > last ? now - last : 0;
  const bool is_idle = idle_for > LONGEST_ACTIVE_MS;
  // A timeout of 0 means always away. Longer ones are cut to ten minutes, so nobody is idle
  // without being away too.
  const bool is_afk = afk_timeout_s_ == 0 || idle_for > std::min(uint64_t(afk_timeout_s_) * 1000, LONGEST_ACTIVE_MS);
  // Must come before the early return: activity clears the flag, and each tick has to set it again
  // for a user who still counts as away.
  watch_for_return(is_idle || is_afk);

  const auto idle_since = is_idle ? std::optional(last) : std::nullopt;
  // While the user stays idle `last` doesn't change, so nothing is sent again at each tick.
  if (idle_since == idle_since_ && is_afk == afk_) return;
  idle_since_ = idle_since;
  afk_ = is_afk;
  send();
}

// This also changes the account's settings, which then bring the next time at which a status ends.
void Presence::expire_status(uint64_t now) {
  // Both ends are checked against the time given, so a call that comes too early changes nothing.
  if (std::min(status_end_, end_of(custom_status_)) > now) return;
  if (status_end_ <= now) status_ = "online";
  if (end_of(custom_status_) <= now) {
    custom_status_.reset();
    emoji_ = {};
  }
  send();
  if (expired_) expired_();
}

json::Value Presence::payload(uint64_t now) const {
  const uint64_t since = idle_since_.value_or(0);
  const auto told = [&](std::string_view status, std::vector<json::Value> activities) {
    return json::object({{"status", status}, {"since", since}, {"activities", std::move(activities)}, {"afk", afk_}});
  };
  if (!ready_) return told("unknown", {});

  // A status that isn't in the list, also an empty one, is told as "online".
  const std::string_view status = std::ranges::count(STATUSES, status_) ? std::string_view(status_) : "online";
  if (status == "invisible") return told(status, {});
  std::vector<json::Value> activities;
  // Compares the time itself, so an ended status is left out even if the timer hasn't run yet.
  if (custom_status_ && now < end_of(custom_status_))
    activities.push_back(custom_status_activity(*custom_status_, emoji_));
  activities.insert(activities.end(), activities_.begin(), activities_.end());
  if (music_) activities.push_back(*music_);
  keep_one_game(activities);
  // Only "online" turns into "idle"; someone who chose "dnd" keeps it.
  return told(status == "online" && since ? "idle" : status, std::move(activities));
}

}
