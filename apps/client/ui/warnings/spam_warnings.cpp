#include "ui/warnings/spam_warnings.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "discord/api/spam_guard.h"
#include "local/prefs/experiments.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/i18n.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/tooltips.h"

namespace ui::warnings {
namespace {

using discord::spam_guard::Category, discord::spam_guard::Warning;

constexpr Colour AMBER{240, 178, 50, 255};

struct SpamWarnings {
  std::vector<Warning> shown;  // one of each category at most
  std::set<Category> muted;
  static constexpr auto lives = app::Lives::Program;
};

void take_new_warnings(SpamWarnings& warnings) {
  for (Warning& warning : discord::spam_guard::take_warnings()) {
    if (warnings.muted.contains(warning.category)) continue;
    const auto same = std::ranges::find(warnings.shown, warning.category, &Warning::category);
    (same == warnings.shown.end() ? warnings.shown.emplace_back() : *same) = std::move(warning);
  }
}

void dismiss(App& app, Category category, bool mutes) {
  app.later([=](App& app) {
    auto& warnings = app.state<SpamWarnings>();
    std::erase_if(warnings.shown, [&](const Warning& warning) { return warning.category == category; });
    if (mutes) warnings.muted.insert(category);
  });
}

void paint_sign(Ui& ui, Vec2 at) {
  ui.painter().polygon({at + Vec2{10, 0}, at + Vec2{20, 18}, at + Vec2{0, 18}}, AMBER, {});
  ui.painter().text(at + Vec2{10, 11}, CENTER, "!", fonts::bold(12), palette::black(255));
}

void draw_buttons(App& app, Ui& ui, Category category) {
  const ButtonLook look{
      .min_size = {56, 26}, .text_size = 13, .bold = false, .fill = Shades{AMBER, AMBER}, .ink = palette::black(255)};
  ui.spacing().x = 12;
  if (button(ui, "Got it", look).clicked()) dismiss(app, category, false);
  const Response mute = text_link(ui, "Don't warn me about this again", {}, 13);
  tooltip(mute, "For the rest of this session. Spam Warnings can be switched off in Settings → Experimental.");
  if (mute.clicked()) dismiss(app, category, true);
}

void draw_card(App& app, Ui& ui, const Warning& warning) {
  const auto& colours = palette::current();
  const Frame card{.inner = {.left = 48, .right = 16, .top = 12, .bottom = 12},
                   .corners = CornerRadii::same(8),
                   .fill = colours.bg_floating,
                   .line = {1, {144, 107, 30, 153}},
                   .shadow = {.offset = {0, 6}, .blur = 18, .colour = palette::black(120)}};
  const Response shown = card.show(ui, [&](Ui& ui) {
    ui.set_width(400);
    ui.spacing().y = 2;
    paint_sign(ui, label(ui, i18n::translate(warning.title.c_str()), fonts::bold(15), colours.header_primary).rect.min +
                       Vec2{-32, 2});
    label(ui, i18n::translate(warning.text.c_str()), fonts::plain(13), colours.text_normal);
    ui.space(4);
    ui.row([&](Ui& ui) { draw_buttons(app, ui, warning.category); });
  });
  shown.describe(WidgetNode::Notice,
                 fmt::format("{}. {}", i18n::translate(warning.title.c_str()), i18n::translate(warning.text.c_str())));
}

}

void draw_spam_warnings(App& app, Context& ctx) {
  auto& warnings = app.state<SpamWarnings>();
  take_new_warnings(warnings);
  if (!app.state<prefs::Advanced>().experiments.spam_warnings) warnings.shown.clear();
  if (warnings.shown.empty()) return;
  const Area top{.id = Id::of("spam_warnings"), .order = Order::Tooltip, .anchor = {{CENTER_TOP, {0, 52}}}};
  top.show(ctx, [&](Ui& ui) {
    ui.spacing().y = 8;
    for (const Warning& warning : warnings.shown) draw_card(app, ui, warning);
  });
}

}
