#include "ui/main_frame/toast_stack.h"

#include <algorithm>

#include "app/toasts.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/containers.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"

namespace ui::main_frame::toast_stack {
namespace {

constexpr Vec2 FROM_CORNER{-16, -96};
constexpr float WIDTH = 360, GAP = 6, CROSS = 20;

void draw_toast(App& app, Ui& ui, const app::Toast& toast) {
  const auto& colours = palette::current();
  const Frame frame{.inner = Margin::xy(12, 8),
                    .corners = CornerRadii::same(6),
                    .fill = colours.bg_floating,
                    .line = {1, toast.error ? colours.danger : colours.accent}};
  const Response shown = frame.show(ui, [&](Ui& ui) {
    const Rect cross = Rect::from_size(ui.cursor() + Vec2{WIDTH - CROSS, 0}, {CROSS, CROSS});
    ui.set_width(WIDTH);
    if (toast.stays) ui.set_max_width(WIDTH - CROSS - GAP);
    label(ui, toast.text, fonts::plain(14), colours.text_normal);
    if (toast.stays && close_button_at(ui, cross, Id::of("toast_close", toast.text.shown())).clicked())
      app.later([text = toast.text](App& app) { app::close_toast(app, text); });
  });
  shown.describe(WidgetNode::Notice, toast.text.shown());
}

}

void draw(App& app, Context& ctx) {
  const auto& toasts = app.state<app::Toasts>().list;
  if (toasts.empty()) return;

  // The pointer passes through toasts that go by themselves. Those with a cross lie in an area of their own, below.
  Vec2 from_corner = FROM_CORNER;
  for (const bool stays : {true, false}) {
    if (!std::ranges::count(toasts, stays, &app::Toast::stays)) continue;
    const Area stack{.id = Id::of("toasts", stays),
                     .order = Order::Tooltip,
                     .anchor = {{RIGHT_BOTTOM, from_corner}},
                     .interactable = stays};
    const Response shown = stack.show(ctx, [&](Ui& ui) {
      ui.spacing() = {0, GAP};
      for (const app::Toast& toast : toasts)
        if (toast.stays == stays) draw_toast(app, ui, toast);
      ui.space(GAP);
    });
    from_corner.y -= shown.rect.height();
  }
}

}
