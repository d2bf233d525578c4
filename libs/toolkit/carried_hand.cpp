/*
 * Finds the widget that was under the pointer again after each frame, and shifts the pointer's
 * place by as much as that widget has moved.
 */
#include "toolkit/carried_hand.h"

#include "toolkit/widget_records.h"

namespace toolkit {

void CarriedHand::look(PassRecord& picture, Vec2 pointer, bool is_held, bool may_leave, double time) {
  looked_at_ = time;
  const WidgetRecord* thing = picture.find(under_);
  const Vec2 by = thing ? by_ + (thing->rect.min - under_at_) : Vec2{};
  const bool is_covered = thing && picture.thing_at(pointer + by) != thing;
  // A carry under way lasts until its time is up, a new one needs may_leave, and a held button
  // overrides both.
  const bool goes_on = is_held || (is_away() ? seconds_left(time) > 0 : may_leave);
  if (!is_away()) {
    from_ = pointer;
    since_ = time;
  }
  by_ = goes_on && !is_covered ? by : Vec2{};
  const WidgetRecord* under = picture.thing_at(pointer + by_);
  under_ = under ? under->id : Id{};
  under_at_ = under ? under->rect.min : Vec2{};
}

void CarriedHand::picture_is_shown(double time) {
  // Equal only if no carry was under way at the last look.
  if (since_ == looked_at_) since_ = time;
}

}
