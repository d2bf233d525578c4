#include "toolkit/sight.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace toolkit {

bool has_strayed(Vec2 from, Vec2 to) {
  constexpr float CLICK_DISTANCE = 6;
  return std::hypot(to.x - from.x, to.y - from.y) > CLICK_DISTANCE;
}

Picture& Sight::note(const PassRecord& drawn, uint32_t popouts, double time) {
  while (pictures_.size() > 1 && pictures_[1].shown_at < time - SECONDS_TO_DECIDE) pictures_.pop_front();
  Picture& picture = pictures_.emplace_back(PassRecord{.areas = drawn.areas}, popouts, time);
  std::ranges::copy_if(drawn.widgets, std::back_inserter(picture.widgets.widgets), [](const WidgetRecord& widget) {
    return widget.placed && widget.rect.intersect(widget.clip).positive();
  });
  return picture;
}

void Sight::picture_is_shown(double time) {
  if (!pictures_.empty()) pictures_.back().shown_at = time;
}

const Picture& Sight::shown(double time) const {
  static const Picture NONE;
  return pictures_.empty() ? NONE : since(time).front();
}

std::ranges::subrange<std::deque<Picture>::const_iterator> Sight::since(double time) const {
  const auto newest_first = pictures_ | std::views::reverse;
  const auto found = std::ranges::find_if(newest_first, [=](const Picture& each) { return each.shown_at <= time; });
  return {found == newest_first.end() ? pictures_.begin() : std::prev(found.base()), pictures_.end()};
}

const Picture& Sight::meant(double time, double seconds_ago) const {
  return shown(std::min(time, std::max(time - seconds_ago, expected_until_)));
}

}
