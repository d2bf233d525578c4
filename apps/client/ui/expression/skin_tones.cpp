/*
 * Draws a button with a sample of the current skin tone, and while it is open a column of all
 * tones in its place. Whether it is open is remembered under the given id; the tone itself lives
 * in the chat preferences, which are changed and saved only when another one is picked.
 */
#include "ui/expression/skin_tones.h"

#include "app/settings/preferences.h"
#include "local/prefs/chat.h"
#include "media/emoji_images.h"
#include "style/palette.h"
#include "text/emoji/emoji.h"
#include "ui/expression/sections.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::expression {
namespace {

constexpr uint8_t TONES = 6;
constexpr const char* NAMES[TONES] = {"No Skin Tone",     "Light skin tone",       "Medium-light skin tone",
                                      "Medium skin tone", "Medium-dark skin tone", "Dark skin tone"};

struct Chooser {
  bool is_open = false;
};

bool draw_sample(Ui& ui, const Rect& rect, Id id, uint8_t tone, const Caption& name) {
  constexpr std::string_view HANDS = "👏";
  constexpr float SAMPLE = 24;
  const Response button = ui.interact(rect, id, Sense::clicks());
  if (is_lit(button)) ui.painter().rect(rect, CornerRadii::same(4), palette::current().bg_hover);
  // Tone 0 is the plain emoji, which also stands in if no toned form can be made.
  const std::string_view sample = tone ? emoji::with_skin_tone(HANDS, tone).value_or(HANDS) : HANDS;
  Image{.uri = emoji::image_url(sample)}.paint(ui, Rect::around(rect.center(), {SAMPLE, SAMPLE}));
  tooltip(button.hand().describe(WidgetNode::Button, name.shown()), name);
  return button.clicked();
}

// The current skin tone comes first, under the pointer that opened the column.
std::optional<uint8_t> draw_column(Ui& ui, const Rect& panel, Rect rect, Id id, uint8_t current) {
  const auto& colours = palette::current();
  const auto corners = CornerRadii::same(4);
  ui.interact(panel, id.with("panel"), {.click = true});  // nothing behind it takes a click
  ui.painter().rect(panel, corners, colours.bg_floating);
  ui.painter().rect(panel, corners, recessed_fill(), {1, colours.border});
  std::optional<uint8_t> chosen;
  // Each call moves the rectangle down by one row, so the order of calls is the order on screen:
  // with tone 3 current it is 3, 0, 1, 2, 4, 5.
  const auto add = [&](uint8_t tone) {
    if (draw_sample(ui, rect, id.with(tone), tone, NAMES[tone])) chosen = tone;
    rect = rect.moved({0, rect.height()});
  };
  add(current);
  for (uint8_t tone = 0; tone < TONES; ++tone)
    if (tone != current) add(tone);
  return chosen;
}

}

void draw_skin_tones(App& app, Ui& ui, const Rect& button, Id id) {
  auto& chooser = ui.data().get_or_insert<Chooser>(id);
  uint8_t& tone = app.state<prefs::Chat>().skin_tone;
  // A stored number past the end is shown as the last tone, which keeps the index into NAMES
  // valid.
  const uint8_t current = tone < TONES ? tone : TONES - 1;
  if (!chooser.is_open) {
    const std::string name =
        i18n::translate_format("Select emoji skin tone, {tone}", {{"tone", i18n::translate(NAMES[current])}});
    chooser.is_open = draw_sample(ui, button, id.with("button"), current, name);
    return;
  }
  // Leaves 1 around the samples for the border: a button of 38 by 38 gives a panel of 40 by 230.
  const Rect panel = Rect::from_size(button.min - Vec2{1, 1}, {button.width() + 2, TONES * button.height() + 2});
  const auto chosen = draw_column(ui, panel, button, id, current);
  // Escape is consumed only if neither a pick nor a click outside has closed the column already.
  const bool is_over = chosen || pressed_outside(ui.input(), {panel}) || ui.input().consume(Key::Escape);
  if (!is_over) return;
  chooser.is_open = false;
  ui.ctx().request_redraw();
  // Compares with the stored number, not the corrected one, so picking the last tone also replaces
  // a stored number that was out of range.
  if (!chosen || *chosen == tone) return;
  tone = *chosen;
  app.later(prefs::save);
}

}
