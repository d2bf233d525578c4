#include "ui/main_frame/toast_stack.h"

#include <algorithm>
#include <cstddef>
#include <ranges>

#include "app/account/session.h"
#include "app/messages/mention_names.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/containers.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"

namespace ui::main_frame::toast_stack {
namespace {

constexpr Vec2 FROM_CORNER{-16, -96};
constexpr float WIDTH = 360, GAP = 6, CROSS = 20;
constexpr std::ptrdiff_t MOST_THAT_STAY = 3;

// The beginning of the user's text is enough to recognise it, and hides little of the window until the notice is
// closed.
std::string beginning_of(std::string_view words) {
  constexpr size_t LONGEST = 150, LINES = 4;
  size_t end = words.find('\n');
  for (size_t line = 1; line < LINES && end != words.npos; ++line) end = words.find('\n', end + 1);
  return text::shortened(words, std::min(LONGEST, text::length(words.substr(0, end))));
}

void draw_toast(App& app, Ui& ui, const app::Toast& toast) {
  const auto& colours = palette::current();
  const std::string words = beginning_of(app::mentions_to_plain_text(app.store(), {}, toast.words));
  const Frame frame{.inner = Margin::xy(12, 8),
                    .corners = CornerRadii::same(6),
                    .fill = colours.bg_floating,
                    .line = {1, toast.error ? colours.danger : colours.accent}};
  const Response shown = frame.show(ui, [&](Ui& ui) {
    const Rect cross = Rect::from_size(ui.cursor() + Vec2{WIDTH - CROSS, 0}, {CROSS, CROSS});
    ui.set_width(WIDTH);
    if (toast.stays) ui.set_max_width(WIDTH - CROSS - GAP);
    label(ui, toast.text, fonts::plain(14), colours.text_normal);
    if (!words.empty()) label(ui, words, fonts::plain(14), colours.text_muted);
    const bool is_copied = !toast.words.empty() && text_link(ui, "Copy Text").clicked();
    if (is_copied) ui.ctx().copy_text(toast.words);
    if ((toast.stays && close_button_at(ui, cross, toast.about.with("close")).clicked()) || is_copied)
      app.later([about = toast.about](App& app) { app::close_toast(app, about); });
  });
  shown.describe(WidgetNode::Notice, std::string(toast.text.shown()) + (words.empty() ? "" : " ") + words);
}

// How far to the left a stack must move so that it covers no menu, such as the menu from which the user wants to ban
// the next member.
float beside_menus(Context& ctx, Id stack, Vec2 from_corner) {
  const Vec2 size = ctx.area_rect(stack).value_or(Rect{}).size();
  const Rect wanted = Rect::anchored(ctx.screen_rect().max + from_corner, size, RIGHT_BOTTOM);
  std::vector<Rect> menus = open_layers::popouts(ctx);
  std::ranges::sort(menus, std::greater(), [](const Rect& menu) { return menu.max.x; });
  Rect free = wanted;
  for (const Rect& menu : menus)
    if (free.intersects(menu)) free = free.moved({menu.min.x - GAP - free.max.x, 0});
  return free.min.x < 0 ? 0 : free.min.x - wanted.min.x;
}

}

void draw(App& app, Context& ctx) {
  const auto is_for_user = [account = app.state<app::Session>().account](const app::Toast& toast) {
    return !toast.owner || toast.owner == account;
  };
  auto toasts = app.state<app::Toasts>().list | std::views::filter(is_for_user);
  if (toasts.empty()) return;

  // The pointer passes through toasts that disappear by themselves. Those with a cross are in an area of their own,
  // below.
  Vec2 from_corner = FROM_CORNER;
  for (const bool stays : {true, false}) {
    const auto count = std::ranges::count(toasts, stays, &app::Toast::stays);
    if (count == 0) continue;
    // Older ones wait until there is room. Otherwise they would hide the window and reach beyond its top.
    const auto waiting = stays ? std::max<std::ptrdiff_t>(count - MOST_THAT_STAY, 0) : 0;
    const Id id = Id::of("toasts", stays);
    const Area stack{.id = id,
                     .order = Order::Tooltip,
                     .anchor = {{RIGHT_BOTTOM, from_corner + Vec2{beside_menus(ctx, id, from_corner), 0}}},
                     .interactable = stays};
    const Response shown = stack.show(ctx, [&](Ui& ui) {
      ui.spacing() = {0, GAP};
      const auto is_here = [=](const app::Toast& toast) { return toast.stays == stays; };
      for (const app::Toast& toast : toasts | std::views::filter(is_here) | std::views::drop(waiting)) {
        // A toast keeps its id when an older one disappears, or a screen reader would say it again.
        const Id own = toast.about.value ? toast.about : Id::of(toast.since.time_since_epoch().count());
        ui.scope(own.with("toast"), [&](Ui& ui) { draw_toast(app, ui, toast); });
      }
      ui.space(GAP);
    });
    from_corner.y -= shown.rect.height();
  }
}

}
