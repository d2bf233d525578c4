#include "toolkit/hand.h"

#include "toolkit/inside.h"

namespace toolkit {

Id seen_at(const Context& ctx, Vec2 pos, double time) {
  return state_of(ctx).pointer.seen_at(pos, time);
}

Vec2 at_hand(const Context& ctx, Vec2 place) {
  return place - state_of(ctx).pointer.carried_by();
}

Id last_clicked(const Context& ctx) {
  return state_of(ctx).pointer.last_clicked();
}

bool last_press_missed(const Context& ctx) {
  return state_of(ctx).pointer.has_missed();
}

void picture_is_shown(Context& ctx, double time) {
  state_of(ctx).pointer.picture_is_shown(time);
}

void popout_opens(Context& ctx) {
  state_of(ctx).pointer.note_popout();
}

}
