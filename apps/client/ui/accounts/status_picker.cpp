#include "ui/accounts/status_picker.h"

#include "app/account/own_status.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/accounts/own_popout.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"

namespace ui::accounts {
namespace {

struct Choice {
  const char* status;
  const char* dot;
  Caption caption, meaning{};
};
constexpr Choice CHOICES[] = {
    {"online", "online", "Online"},
    {"idle", "idle", "Idle"},
    {"dnd", "dnd", "Do Not Disturb", "You will not receive desktop notifications"},
    {"invisible", "offline", "Invisible", "You will appear offline"},
};

bool draw_choice(Ui& ui, const Choice& choice, bool is_current) {
  const auto& colours = palette::current();
  const bool has_meaning = !choice.meaning.empty();
  const Response row = list_row(ui, {.name = choice.caption.shown(),
                                     .height = has_meaning ? 52.f : 36.f,
                                     .selected = is_current,
                                     .kind = WidgetNode::Radio,
                                     .radius = 6,
                                     .fill = Shades{.lit = palette::faint(41)},
                                     .selected_fill = Colour{}});
  const Rect& rect = row.rect;
  const float line = has_meaning ? rect.min.y + 17 : rect.center().y;
  paint_presence_dot(ui.painter(), {rect.min.x + 18, line}, 5, choice.dot, colours.bg_floating);
  ui.painter().text({rect.min.x + 36, line}, LEFT_CENTER, choice.caption.shown(), fonts::bold(14),
                    colours.header_primary);
  if (has_meaning)
    paint_fitted_caption(ui, {rect.min.x + 36, rect.min.y + 35}, LEFT_CENTER, choice.meaning.shown(), fonts::plain(12),
                         colours.text_muted, rect.width() - 38);
  if (is_current) paint_icon(ui.painter(), {rect.max.x - 14, line}, icons::CHECK, 12, colours.accent);
  return row.clicked();
}

}

void draw_status_picker(App& app, Ui& ui) {
  constexpr float WIDTH = 290;
  ui.set_width(WIDTH);
  const std::string current = app::own_status(app);
  for (const Choice& choice : CHOICES) {
    if (!draw_choice(ui, choice, choice.status == current)) continue;
    app.later([&choice](App& app) {
      app::set_status(app, choice.status);
      own_popout::close(app);
    });
  }
}

}
