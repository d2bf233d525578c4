/*
 * Lays out the rows of settings: words on the left with a control on the right, and rows to
 * navigate by. setting_row runs the control's body first, because its size decides where the words
 * start and how far down they go. toggle_row passes it a switch as that body. The height of the
 * words is kept from one frame to the next under the row's id.
 */
#include "ui/widgets/setting_rows.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/shades.h"

namespace ui {

namespace {

constexpr float RIGHT_ROOM = 60;
constexpr float BELOW = 12;

struct WordsHeight {
  float points = 0;
};

}

// Both sides are centred on the row's middle line. The height of the words is only known once they are drawn.
Response setting_row(Ui& ui, const Caption& title, const Caption& description, Body right) {
  const palette::Palette& colours = palette::current();
  const Response row = ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
    auto& words = ui.data().get_or_insert<WordsHeight>(ui.id());
    ui.spacing() = {};
    name_next(ui, title.shown(), description.shown());
    // The name is set just before the body runs and emptied after it, so that it doesn't carry
    // over to the words.
    const float right_height = ui.scope(right).rect.height();
    name_next(ui, {});
    // A control 40 wide gets a gap of 20 and one 30 wide a gap of 30, so the words of both rows
    // end at the same place. From 44 on, the gap stays at 16.
    ui.space(std::max(16.f, RIGHT_ROOM - (ui.max_rect().max.x - ui.cursor().x)));
    ui.column([&](Ui& ui) {
      ui.set_width(std::max(80.f, ui.available_width()));
      // Uses the height from the last frame: beside a control of 40, words of 20 start 10 lower.
      // Taller words aren't moved.
      ui.space(std::round(std::max(0.f, right_height - words.points) / 2));
      const float top = ui.cursor().y;
      label(ui, title, fonts::medium(15), colours.header_primary);
      if (!description.empty()) {
        ui.space(4);
        label(ui, description, fonts::plain(13), colours.text_muted);
      }
      const float height = std::round(ui.cursor().y - top);
      // The height is measured from below the space above, so moving the words doesn't change it
      // and the redraws come to an end.
      if (std::exchange(words.points, height) != height) ui.ctx().request_redraw();
    });
  });
  ui.space(BELOW);
  return row;
}

float room_for_choice(Ui& ui, const Caption& choice) {
  constexpr float AROUND_TEXT = 54, WIDEST = 360;
  // A text 100.2 wide gives 101 + 54 = 155.
  return std::min(std::ceil(text_width(ui, choice.shown(), fonts::plain(16))) + AROUND_TEXT, WIDEST);
}

bool toggle_row(Ui& ui, const Caption& title, bool& on, const Caption& description, bool enabled) {
  // Set from inside the nested bodies, which have run by the time the outer call returns.
  bool flipped = false;
  ui.enabled_if(enabled, [&](Ui& ui) {
    setting_row(ui, title, description, [&](Ui& ui) {
      const Response response = toggle_switch(ui, on);
      response.describe(WidgetNode::Checkbox, title.shown(), on ? "on" : "off");
      flipped = response.changed();
    });
  });
  return flipped;
}

Response nav_row(Ui& ui, const char* icon, const Caption& caption, bool selected, bool danger) {
  const palette::Palette& colours = palette::current();
  const Response row = ui.allocate({ui.available_width(), 34}, Sense::clicks());
  row.hand().describe(WidgetNode::Button, caption.shown(), selected ? "on" : "");
  if (selected || is_lit(row))
    ui.painter().rect(row.rect.grown(-8, -1), CornerRadii::same(8),
                      selected ? colours.bg_selected : faint_when_lit().lit);
  const Colour plain = selected      ? colours.interactive_active
                       : is_lit(row) ? colours.interactive_hover
                                     : colours.text_faint;
  // Danger wins over the colours for selected and lit, while the fill behind still shows those
  // states.
  const Colour colour = danger ? palette::legible(colours.danger) : plain;
  const float middle = row.rect.center().y;
  // No icon is an empty string, not null, since its first character is read. The icon is centred
  // 26 from the left and reaches to 36, which leaves 8 before the caption at 44.
  if (*icon) paint_icon(ui.painter(), {row.rect.min.x + 18 + 8, middle}, icon, 20, colour);
  const float left = row.rect.min.x + (*icon ? 44 : 18);
  paint_fitted_caption(ui, {left, middle}, LEFT_CENTER, caption.shown(), selected ? fonts::bold(16) : fonts::medium(16),
                       colour, row.rect.max.x - 16 - left);
  return row;
}

}
