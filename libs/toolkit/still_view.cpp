#include "toolkit/still_view.h"

#include <cmath>

#include "toolkit/inside.h"
#include "toolkit/keyboard.h"
#include "toolkit/region.h"
#include "toolkit/ui.h"

namespace toolkit {
namespace {

struct HeldControl {
  Id id;
  float y = 0;  // in the contents
  uint64_t pass = 0;
};

// The nearest control that scrolls with the contents. Those are recognised by being clipped to the view.
const WidgetRecord* control_nearest_to(float y, const PassRecord& picture, LayerId layer, const Rect& view) {
  const auto distance = [y](const WidgetRecord& control) { return std::abs(control.rect.center().y - y); };
  const WidgetRecord* nearest = nullptr;
  for (const WidgetRecord& each : picture.widgets) {
    const bool is_in_view = each.placed && each.layer == layer && view.contains(each.rect.center());
    if (!is_in_view || !each.acts() || each.clip.intersect(view) != each.clip) continue;
    if (!nearest || distance(each) < distance(*nearest)) nearest = &each;
  }
  return nearest;
}

// The control with the keyboard, or else the one under the pointer, or else the first one. If the user has opened
// something over the page, such as a list of choices, it is still the one used before.
const WidgetRecord* control_in_use(ContextState& state, LayerId layer, const Rect& view, Id before) {
  const auto& pointer = state.input.pointer.latest_pos;
  const bool is_pointed_at = pointer && view.contains(*pointer);
  if (state.popup.id.value || (is_pointed_at && state.layers.touched_at(*pointer) != layer))
    return state.now.find(before);
  const WidgetRecord* const focused = state.now.find(state.focus.id());
  const bool has_focus = focused && focused->layer == layer && focused->rect.intersects(view);
  const float y = has_focus ? focused->rect.center().y : is_pointed_at ? pointer->y : view.min.y;
  return control_nearest_to(y, state.now, layer, view);
}

}

void keep_view_still(Ui& ui) {
  if (ui.sizing_pass()) return;
  ContextState& state = ui.region().state;
  const float top = ui.max_rect().min.y;
  auto& held = state.store.get_or_insert<HeldControl>(ui.id());
  const WidgetRecord* const control = state.now.find(held.id);
  if (control && held.pass + 1 == state.pass && !state.second_pass) {
    const float moved = control->rect.min.y - top - held.y;
    if (std::abs(moved) >= 1) {
      ui.scroll_by({0, -moved});
      state.context->request_discard("what is in use stays where it was");
    }
  }
  const WidgetRecord* const next = control_in_use(state, ui.layer(), ui.clip_rect(), held.id);
  held = next ? HeldControl{next->id, next->rect.min.y - top, state.pass} : HeldControl{};
}

}
