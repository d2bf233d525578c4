#include "toolkit/hand.h"

#include "toolkit/inside.h"

namespace toolkit {

Id seen_at(const Context& ctx, Vec2 pos, double time) {
  const ContextState& state = state_of(ctx);
  const PassRecord& before = state.second_pass ? state.picture_before : state.before;
  const CarriedHand& carried = state.pointer.carried();
  return time >= state.shown_at ? state.pointer.on_top(state.now, carried.place(pos)).named
                                : state.pointer.on_top(before, carried.place_before(pos)).named;
}

Id last_clicked(const Context& ctx) {
  return state_of(ctx).pointer.last_clicked();
}

bool last_press_missed(const Context& ctx) {
  return state_of(ctx).pointer.has_missed();
}

void picture_is_shown(Context& ctx, double time) {
  ContextState& state = state_of(ctx);
  state.shown_at = time;
  state.pointer.picture_is_shown(time);
}

void popout_opens(Context& ctx) {
  state_of(ctx).pointer.note_popout();
}

}
