#include "toolkit/resting_hand.h"

#include <cmath>

namespace toolkit {

namespace {

constexpr float CLICK_DISTANCE = 6;
constexpr double SECONDS_TO_SEE = 0.3;

}

bool has_strayed(Vec2 from, Vec2 to) {
  return std::hypot(to.x - from.x, to.y - from.y) > CLICK_DISTANCE;
}

bool RestingHand::can_mean(Id on_top, PointerButton button, double time) const {
  const auto& rest = rests_[size_t(button)];
  if (!rest) return true;
  if (time - rest->opened_at < SECONDS_TO_SEE) return false;
  return on_top == rest->meant || time - rest->changed_at >= SECONDS_TO_SEE;
}

void RestingHand::press(PointerButton button, Vec2 at, Id on_top) {
  rests_[size_t(button)] = {.at = at, .meant = on_top, .on_top = on_top};
}

void RestingHand::move(Vec2 to) {
  for (auto& rest : rests_)
    if (rest && has_strayed(rest->at, to)) rest.reset();
}

void RestingHand::scroll() {
  rests_ = {};
}

void RestingHand::look(FunctionRef<Id(Vec2)> on_top_at, bool popout_has_opened, double time) {
  looked_at_ = time;
  for (auto& rest : rests_) {
    if (!rest) continue;
    const Id on_top = on_top_at(rest->at);
    if (on_top != rest->on_top) rest->changed_at = time;
    rest->on_top = on_top;
    if (popout_has_opened) rest->opened_at = time;
  }
}

void RestingHand::picture_is_shown(double time) {
  for (auto& rest : rests_) {
    if (!rest) continue;
    if (rest->changed_at == looked_at_) rest->changed_at = time;
    if (rest->opened_at == looked_at_) rest->opened_at = time;
  }
}

}
