#include "toolkit/pickers.h"

#include <algorithm>

#include "toolkit/hand.h"
#include "toolkit/keyboard.h"
#include "toolkit/region.h"

namespace toolkit {

Response show_below(Ui& ui, Id id, const Rect& button, Body body) {
  constexpr float GAP = 4;
  Context& ctx = ui.ctx();
  const Visuals& visuals = ctx.style().visuals;
  const Frame frame{.inner = ctx.style().menu_margin,
                    .corners = visuals.menu_corners,
                    .fill = visuals.window_fill,
                    .line = visuals.window_outline,
                    .shadow = visuals.popup_shadow};
  const Area area{.id = id,
                  .order = std::max(Order::Foreground, ui.layer().order),
                  .pos = Vec2{button.min.x, button.max.y + GAP},
                  .constrain = true};
  if (!ctx.layer_visible({area.order, id}, false, true)) popout_opens(ctx);
  const Response shown = area.show(ctx, [&](Ui& ui) {
    trap_focus(ctx, ui.layer());
    frame.show(ui, body);
  });
  if (shown.layer.order == ui.layer().order) ctx.set_sublayer(ui.layer(), shown.layer);
  return shown;
}

bool is_dismissed(Ui& ui, const Rect& button, const Rect& popup) {
  const PointerState& pointer = ui.input().pointer;
  const bool pressed_outside = pointer.any_pressed() && pointer.interact_pos &&
                               !button.contains(*pointer.interact_pos) && !popup.contains(*pointer.interact_pos);
  return pressed_outside || ui.input().consume(Key::Escape);
}

}
