#include "toolkit/resting_hand.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace toolkit {

namespace {

constexpr float CLICK_DISTANCE = 6;
constexpr int MOST_CLICKS = 3;               // in a row
constexpr double SECONDS_OF_HOVERING = 0.1;  // in which a control shows what it has for a pointer that has come
constexpr int LOOKS_OF_HOVERING = 2;

}

bool has_strayed(Vec2 from, Vec2 to) {
  return std::hypot(to.x - from.x, to.y - from.y) > CLICK_DISTANCE;
}

bool RestingHand::has_pressed_here() const {
  return std::ranges::any_of(rests_, [](const auto& rest) { return rest.has_value(); });
}

bool RestingHand::has_settled(double time) const {
  const auto is_quiet = [&](const std::optional<Rest>& rest) {
    return !rest || time - std::max(rest->pressed_at, rest->opened_at) >= SECONDS_TO_SEE;
  };
  return time - wait_.changed_at >= SECONDS_TO_REACT && time - scrolled_at_ >= SECONDS_TO_SEE &&
         std::ranges::all_of(rests_, is_quiet);
}

bool RestingHand::takes(const OnTop& there, PointerButton button, bool is_carried, double time) {
  auto& rest = rests_[size_t(button)];
  if (!rest) return is_carried || has_pressed_here() || time - wait_.changed_at >= SECONDS_TO_REACT;
  const double last = std::exchange(rest->pressed_at, time);
  const bool goes_on = time - last < SECONDS_TO_SEE && rest->presses++ < MOST_CLICKS;
  const auto was_seen = [&](double since, double needed) {
    return since == NEVER || (!goes_on && time - since >= needed);
  };
  const bool is_answer = rest->changed_at - last < SECONDS_TO_SEE;
  return was_seen(rest->opened_at, SECONDS_TO_SEE) &&
         (is_carried || there == rest->meant ||
          was_seen(rest->changed_at, is_answer ? SECONDS_TO_SEE : SECONDS_TO_REACT));
}

void RestingHand::press(PointerButton button, Vec2 at, const OnTop& there, double time) {
  rests_[size_t(button)] = {.at = at, .meant = there, .on_top = there, .pressed_at = time};
}

void RestingHand::move(Vec2 to, double time) {
  for (auto& rest : rests_)
    if (rest && has_strayed(rest->at, to)) rest.reset();
  if (wait_.at != to) wait_ = {.at = to, .since = time};
}

void RestingHand::scroll(double time) {
  rests_ = {};
  wait_ = {.at = wait_.at, .since = time};
  scrolled_at_ = time;
}

void RestingHand::come_back(double time) {
  for (auto& rest : rests_)
    if (rest && time - rest->pressed_at >= SECONDS_TO_SEE) rest.reset();
  wait_ = {.at = wait_.at, .since = time};
}

void RestingHand::look(FunctionRef<OnTop(Vec2)> on_top_at, bool popout_has_opened, double time) {
  looked_at_ = time;
  for (auto& rest : rests_) {
    if (!rest) continue;
    const OnTop there = on_top_at(rest->at);
    if (there != rest->on_top) rest->changed_at = time;
    rest->on_top = there;
    if (popout_has_opened) rest->opened_at = time;
  }
  const Id control = on_top_at(wait_.at).control;
  const bool is_by_hovering = wait_.looks++ < LOOKS_OF_HOVERING || time - wait_.since < SECONDS_OF_HOVERING;
  if (std::exchange(wait_.control, control) != control && !is_by_hovering) wait_.changed_at = time;
}

void RestingHand::picture_is_shown(double time) {
  const auto correct = [&](double& noted) {
    if (noted == looked_at_) noted = time;
  };
  correct(wait_.changed_at);
  for (auto& rest : rests_) {
    if (!rest) continue;
    correct(rest->changed_at);
    correct(rest->opened_at);
  }
}

}
