/*
 * Draws the lowest row of the message box from left to right: the attach button, the scrolling
 * text field, then the buttons beside it. Clicks are only reported in the `InputAnswer`; acting on
 * them is left to the caller. The field comes before most of the buttons but gets the width they
 * leave, so which of them fit is settled before it is drawn. If typing effects are wanted, the
 * field lays out its text without showing it, and the effects paint the letters from the same
 * galley.
 */
#include "ui/composer/input_row.h"

#include <algorithm>

#include "base/text/characters.h"
#include "local/prefs/applied.h"
#include "local/prefs/chat.h"
#include "style/accent.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/movement.h"
#include "ui/composer/add_menu.h"
#include "ui/composer/spelling_marks.h"
#include "ui/composer/typing_effects.h"
#include "ui/rich_text/inline_tokens.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::composer {
namespace {

// The height is also the least height of the text field, so a single line stands level with the
// icons.
constexpr Vec2 BUTTON{32, 56};
constexpr float BESIDE_BUTTON = 8, LEFT = 11, BEFORE_TEXT = 16, RIGHT = 12;
// Buttons are left out before the field gets narrower than this.
constexpr float LEAST_WIDTH = 60;
constexpr float MOST_OF_WINDOW = 0.45f;  // a longer text scrolls

// The buttons are as high as the box, so their focus ring is drawn inside them, away from its edges.
struct WithinButton {
  // The clip is reckoned from the cursor, so this has to be made before the button is placed, and
  // must live until its last painting is done. It takes 4 off the top and bottom: of a height of
  // 56, 48 can be seen.
  explicit WithinButton(Ui& ui) : ui(ui), before(ui.clip_rect()) {
    ui.set_clip_rect(before.intersect(Rect::from_size(ui.cursor(), BUTTON).grown(0, -4)));
  }
  ~WithinButton() { ui.set_clip_rect(before); }
  Ui& ui;
  Rect before;
};

// The button is shown as active for as long as its menu is open, not only while it is pressed.
Response draw_attach_button(App& app, Ui& ui) {
  const WithinButton clip(ui);
  const palette::Palette& colours = palette::current();
  return icon_button(ui, icons::ADD,
                     {.size = BUTTON,
                      .glyph = 16,
                      .name = "Add to Message",
                      .active = is_add_menu_open(app),
                      .fill = NO_FILL,
                      .ink = Shades{colours.interactive_normal, colours.interactive_hover}});
}

struct PickerButton {
  expression::Tab tab;
  const char* icon;  // empty: the letters "GIF"
  const char* tooltip;
};
// The order is that on the screen. When space is short, buttons are dropped from the front, so the
// last entry is the one that is always there.
constexpr PickerButton PICKER_BUTTONS[] = {{expression::Tab::Gifs, "", "Open GIF picker"},
                                           {expression::Tab::Stickers, icons::STICKER, "Open sticker picker"},
                                           {expression::Tab::Emoji, icons::EMOJI, "Select emoji"}};

void paint_gif_letters(Ui& ui, Vec2 center, Colour colour) {
  ui.painter().rect(Rect::around(center, {23, 17}), CornerRadii::same(4), {}, {1.5f, colour});
  ui.painter().text(center, CENTER, "GIF", fonts::bold(10), colour);
}

Response draw_picker_button(App& app, Ui& ui, const PickerButton& picker) {
  const WithinButton clip(ui);
  const palette::Palette& colours = palette::current();
  const bool is_open = expression::is_picker_open(app, picker.tab);
  const Shades ink{colours.interactive_normal, colours.interactive_hover};
  // The name is given apart from the tooltip, so the button keeps it while the picker is open and
  // the tooltip is empty.
  const Response button =
      icon_button(ui, picker.icon,
                  {.size = BUTTON,
                   .glyph = 20,
                   .tooltip = is_open ? Caption() : Caption(picker.tooltip),  // it would cover the picker
                   .name = picker.tooltip,
                   .active = is_open,
                   .fill = NO_FILL,
                   .ink = ink});
  // With an empty icon the button has no picture, so the letters are added once its rectangle and
  // hover state are known. They take the same two shades as an icon would.
  if (!*picker.icon) paint_gif_letters(ui, button.rect.center(), ink.when(is_open || is_lit(button)));
  return button;
}

Response draw_apps_button(Ui& ui) {
  const WithinButton clip(ui);
  const palette::Palette& colours = palette::current();
  return icon_button(ui, icons::APPS,
                     {.size = BUTTON,
                      .glyph = 20,
                      .tooltip = "Apps",
                      .fill = NO_FILL,
                      .ink = Shades{colours.interactive_normal, colours.interactive_hover}});
}

// An unfilled button only looks different: it still senses clicks, and `draw_input_row` drops
// them.
Response draw_send_button(Ui& ui, bool filled) {
  const WithinButton clip(ui);
  const Response button = ui.allocate(BUTTON, Sense::clicks());
  const Vec2 c = button.rect.center();
  const Colour fill = !filled ? Colour{78, 32, 12, 102} : is_lit(button) ? palette::ACCENT_LIT : palette::ACCENT;
  const Colour arrow = filled ? palette::WHITE : Colour{120, 120, 120, 120};
  ui.painter().rect(Rect::around(c, {32, 32}), CornerRadii::same(8), fill);
  // The arrow has a notch at its back and so isn't convex. It is cut along its middle line into
  // two triangles, which are.
  ui.painter().polygon({c + Vec2{8, 0}, c + Vec2{-7, -7}, c + Vec2{-4, 0}}, arrow);
  ui.painter().polygon({c + Vec2{-4, 0}, c + Vec2{8, 0}, c + Vec2{-7, 7}}, arrow);
  tooltip(button.hand(), "Send Message");
  return button.describe(WidgetNode::Button, i18n::translate("Send Message"));
}

// What the effects remember of a field from one frame to the next. It is kept in the Ui's data
// under an id derived from the field's.
struct EffectHistory {
  typing_effects::History history;
};

void draw_typing_effects(App& app, Ui& ui, const TextEdit::Output& field, std::string_view text) {
  const auto& effects = app.state<prefs::Typing>();
  const double now = ui.input().time;
  const bool animated = !prefs::applied().reduces_motion();
  auto& history = ui.data().get_or_insert<EffectHistory>(field.response.id.with("typing_fx")).history;
  // The history has to see the new text before it is painted, so that letters typed in this frame
  // are already part of the effects.
  history.update(text, now);
  // The clip reaches 8 beyond the text above and below, so that effects may leave their line a
  // little.
  Painter painter = ui.painter_at(field.text_clip.grown(0, 8));
  typing_effects::paint(painter, field.galley_pos, field.galley, effects, history, palette::current().text_normal, now,
                        animated);
  // Without animation nothing changes between two inputs, so no further frame is asked for.
  if (!animated || text.empty()) return;
  // A moving effect wants the next frame at once. A colour that merely changes gets about 30
  // frames a second, and only while the field has the focus and the window is watched, so that an
  // idle window doesn't keep drawing.
  if (typing_effects::moving(effects, history, now))
    ui.ctx().request_redraw();
  else if (effects.typing_color_mode == prefs::TypingColour::Animated && field.response.has_focus() &&
           is_watched(ui.ctx()))
    ui.ctx().request_redraw_after(0.033);
}

TextEdit::Output draw_field(App& app, Ui& ui, const InputRow& row, float width) {
  const palette::Palette& colours = palette::current();
  DraftField draft = row.draft;
  const FontSpec font = fonts::plain(fonts::chat_size());
  // The margin above and below that centers one line in the height of a button: with rows of 20 it
  // is (56 - 20) / 2 = 18, and 18 + 20 + 18 is 56 again. A font higher than the button gets no
  // margin, rather than a negative one.
  const float beside_line = std::max(0.f, (BUTTON.y - ui.ctx().row_height(font)) / 2);

  // A longer text is laid out in several galleys, which the typing effects can't handle.
  constexpr size_t LONGEST_WITH_EFFECTS = 8000;
  // The limit is compared with bytes, so a text in letters of several bytes loses its effects
  // after fewer characters.
  const bool has_effects = typing_effects::wanted(app.state<prefs::Typing>()) &&
                           !app.state<prefs::Chat>().legacy_chat_input && draft.text.size() < LONGEST_WITH_EFFECTS;
  const TextEdit edit{.text = draft.text,
                      .name = row.placeholder,
                      .id = draft.id,
                      .multiline = true,
                      .width = width,
                      .font = font,
                      .colour = has_effects ? Colour{} : colours.text_normal,  // the effects paint it
                      .hint =
                          Text(row.placeholder).colour(colours.light ? colours.text_muted : Colour{96, 96, 98, 102}),
                      .margin = Margin::xy(4, beside_line)};
  name_next(ui, row.placeholder, row.spoken.explanation);
  TextEdit::Output field = rich_text::place_with_tokens(ui, edit, app.store(), {.channel_id = row.channel});
  speak_as(ui.ctx(), field.response, row.spoken.name);
  // By now the field has dealt with the click, so the old selection is put back afterwards: in the
  // output, which the caller reads, and in the draft, which lasts.
  if (row.kept_selection && field.response.contains_pointer()) {
    field.selection = row.kept_selection;
    draft.select(*row.kept_selection);
  }
  if (has_effects) draw_typing_effects(app, ui, field, draft.text);
  // Comes after the effects, so that the marks lie on top of the letters.
  draw_spelling_marks(ui, field, draft.text);
  return field;
}

}

InputAnswer draw_input_row(App& app, Ui& ui, const InputRow& row) {
  const bool has_send_button = app.state<prefs::Chat>().send_button;
  InputAnswer answer;
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    // With no spacing of its own, the row has just the gaps that are added by hand. The sum in
    // `beside_with` depends on that.
    ui.spacing() = {};
    ui.space(LEFT);
    const Response attach = draw_attach_button(app, ui);
    // The button is 56 high, but the caller gets just the square of 32 around its icon.
    if (attach.clicked()) answer.attach = Rect::around(attach.rect.center(), {32, 32});
    ui.space(BEFORE_TEXT);

    constexpr float STEP = BESIDE_BUTTON + BUTTON.x;
    // With a send button and 200 left, three pickers need 12 + 4 * 40 = 172 and leave 28, which is
    // less than 60. Two need 132 and leave 68, so the GIF button goes. The apps button would leave
    // 28 and is left out, too. With 300 left, all of them fit and the field gets 300 - 212 = 88.
    size_t pickers = std::size(PICKER_BUTTONS);  // in a very narrow chat only the last one
    const auto beside_with = [&](size_t pickers) { return RIGHT + float(pickers + has_send_button) * STEP; };
    while (pickers > 1 && ui.available_width() - beside_with(pickers) < LEAST_WIDTH) --pickers;
    const float always_beside = beside_with(pickers);
    const bool has_apps_button = ui.available_width() - always_beside - STEP >= LEAST_WIDTH;  // the + menu has it too
    const float beside = always_beside + (has_apps_button ? STEP : 0);
    // If even one picker leaves too little, the field keeps its 60 and the row becomes wider than
    // its space.
    const float width = std::max(LEAST_WIDTH, ui.available_width() - beside);
    // In a window 1000 high the field grows to 450 and then scrolls. In a very low one it still
    // gets the 56 of a button.
    const float height = std::max(BUTTON.y, ui.ctx().screen_rect().height() * MOST_OF_WINDOW);
    // `min_scrolled` lets the message box grow with its text, whatever height its panel had in the last frame.
    const ScrollArea room{.id = Id::of("composer_scroll", row.channel),
                          .max_size = {width, height},
                          .min_scrolled = {0, height},
                          .animated = false};
    // The scroll area's id contains the channel, so one channel's scroll position isn't applied to
    // another.
    room.show(ui, [&](Ui& ui) { answer.field = draw_field(app, ui, row, width); });

    // An empty start for the union below. At least one picker is always drawn, so the caller gets
    // a real rectangle.
    answer.picker_buttons = Rect::nothing();
    for (const PickerButton& picker : std::span(PICKER_BUTTONS).last(pickers)) {
      ui.space(BESIDE_BUTTON);
      const Response button = draw_picker_button(app, ui, picker);
      answer.picker_buttons = answer.picker_buttons.united(button.rect);
      if (button.clicked()) answer.picker = picker.tab;
    }
    if (has_apps_button) {
      ui.space(BESIDE_BUTTON);
      answer.apps = draw_apps_button(ui).clicked();
    }
    if (has_send_button) {
      ui.space(BESIDE_BUTTON);
      // White space alone doesn't count as text: the button stays grey, and its click isn't
      // reported.
      const bool filled = !text::trim(row.draft.text).empty();
      answer.send = draw_send_button(ui, filled).clicked() && filled;
    }
    ui.space(RIGHT);
  });
  return answer;
}

}
