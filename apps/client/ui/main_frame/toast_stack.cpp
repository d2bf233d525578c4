#include "ui/main_frame/toast_stack.h"

#include "app/toasts.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/containers.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"
#include "ui/widgets/label.h"

namespace ui::main_frame::toast_stack {
namespace {

constexpr Vec2 FROM_CORNER{-16, -96};
constexpr float WIDTH = 360, GAP = 6;

void draw_toast(Ui& ui, const app::Toast& toast) {
  const auto& colours = palette::current();
  const Frame frame{.inner = Margin::xy(12, 8),
                    .corners = CornerRadii::same(6),
                    .fill = colours.bg_floating,
                    .line = {1, toast.error ? colours.danger : colours.accent}};
  const Response shown = frame.show(ui, [&](Ui& ui) {
    ui.set_width(WIDTH);
    label(ui, toast.text, fonts::plain(14), colours.text_normal);
  });
  shown.describe(WidgetNode::Notice, toast.text.shown());
}

}

void draw(App& app, Context& ctx) {
  const auto& toasts = app.state<app::Toasts>().list;
  if (toasts.empty()) return;

  const Area corner{
      .id = Id::of("toasts"), .order = Order::Tooltip, .anchor = {{RIGHT_BOTTOM, FROM_CORNER}}, .interactable = false};
  corner.show(ctx, [&](Ui& ui) {
    ui.spacing() = {0, GAP};
    for (const app::Toast& toast : toasts) draw_toast(ui, toast);
    ui.space(GAP);
  });
}

}
