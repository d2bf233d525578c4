/*
 * Draws the closed box and, while its popup is open, the list of choices beside it. Each pass goes
 * through choose_in_box: it draws the box, opens or closes the popup on a click, reads the keys,
 * shows the rows and last decides whether to close. Keys are read before the rows are drawn, so
 * that the row they lead to can take the focus in the same pass. Letters typed over several passes
 * are kept in a TypedStart under the list's id.
 */
#include <algorithm>

#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "drawcore/text/text_job.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/capitals.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/shades.h"

// The select box: a button with the current choice, and its list.
namespace ui {

namespace {

constexpr float NARROWEST = 48;
constexpr float ROW_HEIGHT = 40;
constexpr float LIST_GAP = 4, TO_WINDOW_EDGE = 8;

// Icon, text and note in one row, cut at `width`.
GalleyRef lay_out_choice(const Painter& painter, const ChoiceView& choice, float text_size, float width) {
  const palette::Palette& colours = palette::current();
  // An empty icon string begins with its terminating zero, so this is false for it.
  const bool has_icon = *choice.icon;
  drawcore::text::TextJob job;
  const auto add = [&](std::string_view text, float leading, const FontSpec& font, Colour colour) {
    job.append(text, leading, {.font = font, .colour = colour, .align = Align::Center});
  };
  if (has_icon) add(choice.icon, 0, fonts::icons(14), colours.text_muted);
  add(choice.text.shown(), has_icon ? 6 : 0, fonts::plain(text_size), colours.header_primary);
  if (!choice.note.empty()) add(i18n::in_capitals(choice.note.shown()), 8, fonts::bold(11), colours.text_muted);
  // The width left for the text can be negative: a box of the narrowest 48 passes 48 - 53 = -5.
  job.max_width = std::max(width, 1.f);
  job.max_rows = 1;
  job.break_anywhere = true;
  // A line break within a name must not end the only row.
  job.break_on_newline = false;
  return painter.layout(std::move(job));
}

void paint_choice(Painter& painter, Vec2 left_center, const GalleyRef& galley) {
  painter.galley(left_center - Vec2{0, galley->rect.height() / 2}, galley, {});
}

void paint_check(Painter& painter, Vec2 at, Colour colour) {
  const Vec2 points[] = {at + Vec2{-5.4166665f, 0}, at + Vec2{-1.6666666f, 3.75f}, at + Vec2{5, -2.9166665f}};
  painter.segment(points[0], points[1], {2.5f, colour});
  painter.segment(points[1], points[2], {2.5f, colour});
  // Circles of half the line's width round off the two ends and the corner.
  for (const Vec2 point : points) painter.circle(point, 1.25f, colour);
}

// Answers with the row's response, also for a row that is scrolled out of view and not painted.
Response draw_option(Ui& ui, const ChoiceView& choice, bool is_current, bool shows_current) {
  constexpr float CHECK_ROOM = 32, INSET = 8;
  const palette::Palette& colours = palette::current();
  const Response row = ui.allocate({ui.available_width(), ROW_HEIGHT}, Sense::clicks());
  // Has to come before the visibility check, since a row out of view is the one that needs
  // scrolling to.
  if (is_current && shows_current) row.scroll_to_me(Align::Center);
  row.hand().describe(WidgetNode::Radio, choice.text.shown(), is_current ? "on" : "off");
  if (!ui.is_visible(row.rect)) return row;

  if (is_current || is_lit(row))
    ui.painter().rect(row.rect, CornerRadii::same(4), is_current ? colours.muted_fill[1] : colours.bg_selected);
  const Vec2 left{row.rect.min.x + INSET, row.rect.center().y};
  // The text ends before the room for the check, also in rows without one, so all are cut at the
  // same place: a row of 300 leaves 260.
  paint_choice(ui.painter(), left, lay_out_choice(ui.painter(), choice, 16, row.rect.width() - INSET - CHECK_ROOM));
  if (is_current) paint_check(ui.painter(), {row.rect.max.x - 14, left.y}, colours.header_primary);
  return row;
}

Response draw_box(Ui& ui, Id id, const ChoiceList& list, const SelectLook& look, bool is_open) {
  const palette::Palette& colours = palette::current();
  const float width = std::max(NARROWEST, look.width.value_or(ui.available_width()));
  // The space is allocated first and then made clickable under the caller's id.
  const Rect rect = ui.allocate({width, look.button_height}).rect;
  const Response box = ui.interact(rect, id, look.enabled ? Sense::clicks() : Sense::hover());
  const Caption no_note;
  // A fixed caption wins over the current choice, and the placeholder shows only if there is
  // neither.
  const ChoiceView view = !look.caption.empty() ? ChoiceView{look.caption, "", no_note}
                          : list.current        ? list.at(*list.current)
                                                : ChoiceView{look.placeholder, "", no_note};
  box.describe(WidgetNode::Select, view.text.shown());
  if (look.enabled) box.hand();
  if (!ui.is_visible(rect)) return box;

  Painter painter = ui.painter();
  if (!look.enabled) painter.multiply_opacity(0.5f);
  painter.rect(rect, CornerRadii::same(8), palette::black(colours.light ? 10 : 31));
  // The corner radius shrinks with the rect, 8 - 2 = 6 or 8 - 1 = 7, so that the outline runs
  // parallel to the box's edge.
  if (is_open)
    painter.rect(rect.grown(-2), CornerRadii::same(6), {}, {2, colours.accent});
  else
    painter.rect(rect.grown(-1), CornerRadii::same(7), {}, {1, palette::faint(51)});
  // In a box of 200 the text gets 147, from 13 to 160, and so ends before the chevron.
  paint_choice(painter, {rect.min.x + 13, rect.center().y}, lay_out_choice(painter, view, look.text_size, width - 53));
  paint_icon(painter, {rect.max.x - 21, rect.center().y}, icons::CHEVRON_DOWN, 20, colours.header_primary);
  return box;
}

Frame list_frame() {
  const palette::Palette& colours = palette::current();
  return {.inner = Margin::same(4),
          .corners = CornerRadii::same(8),
          .fill = colours.bg_floating,
          .line = {1, colours.border},
          .shadow = {.offset = {0, 2}, .blur = 8, .colour = palette::black(41)}};
}

// What was typed in an open list since the user last paused.
struct TypedStart {
  std::string letters{};
  double at = 0;
  size_t choice = 0;  // the choice that it led to
};

// The choice that begins with the typed letters. The same letter again leads to the next one. A space chooses, unless
// it is part of a name.
std::optional<size_t> typed_choice(Context& ctx, TypedStart& start, const ChoiceList& choices) {
  constexpr double PAUSE = 1;
  // Letters older than the pause no longer count, and the next one starts a new word.
  const std::string before = ctx.input().time - start.at < PAUSE ? start.letters : "";
  std::string typed;
  // A space belongs to a name only if something was typed before it and a choice goes on with it:
  // after "new" it is taken if there is a "New York". Otherwise its event stays for others, and
  // can choose.
  const auto takes_blank = [&] {
    if (before.empty() && typed.empty()) return false;
    const text::SearchText name(before + typed + " ");
    for (size_t i = 0; i < choices.count; ++i)
      if (name.begins(choices.at(i).text.shown())) return true;
    return false;
  };
  // Events that are used here are removed, so that the widgets drawn later don't react to them as
  // well.
  std::erase_if(ctx.input().events, [&](const Event& event) {
    if (const auto* press = std::get_if<event::KeyPress>(&event)) {
      if (!press->pressed || press->key != Key::Space || press->modifiers.any() || !takes_blank()) return false;
      typed += " ";
      return true;
    }
    const auto* text = std::get_if<event::Text>(&event);
    if (!text) return false;
    if (text->text == " ") return (before + typed).ends_with(" ");  // its key press was already taken above
    typed += text::lower(text->text);
    return true;
  });
  if (typed.empty() || choices.count == 0) return {};
  // After "s", an "a" makes "sa" and the search begins at the choice already reached, which may
  // still match. A second "s" keeps the letters at "s" and begins one further on.
  const bool goes_on = !before.empty() && before != typed;
  start.letters = goes_on ? before + typed : typed;
  start.at = ctx.input().time;
  const text::SearchText name(start.letters);
  // Runs up to and including the full count, so that a repeated letter comes back to the same
  // choice if no other one matches.
  for (size_t step = goes_on ? 0 : 1; step <= choices.count; ++step) {
    const size_t i = (start.choice + step) % choices.count;
    if (name.begins(choices.at(i).text.shown())) return start.choice = i;
  }
  return {};
}

// The count is checked first, so an empty list doesn't swallow Home and End.
std::optional<size_t> choice_by_keys(Context& ctx, TypedStart& start, const ChoiceList& choices) {
  if (choices.count > 0 && ctx.input().consume(Key::Home)) return 0;
  if (choices.count > 0 && ctx.input().consume(Key::End)) return choices.count - 1;
  return typed_choice(ctx, start, choices);
}

// Below the box, or above it if there is only room there.
Vec2 list_place(Context& ctx, Id list, const Rect& box) {
  // The height is the one known from the list's area so far. With a window of 600, a box from 520
  // to 560 and a list of 200, the list would end at 764 below, past 592, so it goes above, at 316.
  // If neither side has room, it stays below.
  const float height = ctx.area_rect(list).value_or(Rect{}).height();
  const Vec2 below{box.min.x, box.max.y + LIST_GAP}, above{box.min.x, box.min.y - LIST_GAP - height};
  const Rect screen = ctx.screen_rect();
  const bool fits_below = below.y + height <= screen.max.y - TO_WINDOW_EDGE;
  return fits_below || above.y < screen.min.y ? below : above;
}

}

// Answers with the clicked index only in the pass of the click, also if it is the current choice.
// The caller has to store it.
Chosen choose_in_box(Ui& ui, Id id, const ChoiceList& choices, const SelectLook& look) {
  Context& ctx = ui.ctx();
  const Id list = ui.id().with(id, "list");
  // Read before the click can toggle the popup, so that the pass in which it opens can be told
  // from later ones.
  const bool was_open = ctx.popup_open(list);
  const Response box = draw_box(ui, id, choices, look, was_open);
  if (look.enabled && box.clicked()) ctx.toggle_popup(list);
  if (!ctx.popup_open(list)) return {};

  Chosen chosen;
  // The list lies at least in the foreground, and never in a lower order than the layer that holds
  // the box.
  const Area area{.id = list,
                  .order = std::max(Order::Foreground, ui.layer().order),
                  .pos = list_place(ctx, list, box.rect),
                  .constrain = true};
  // The arrows begin at the current choice, also if the mouse has opened the list.
  const bool has_arrow = ctx.input().key_pressed(Key::ArrowDown) || ctx.input().key_pressed(Key::ArrowUp);
  const bool by_keyboard = !was_open && box.has_focus();
  auto& start = ctx.data().get_or_insert<TypedStart>(list);
  // Without a current choice the search starts at the last one, since a first letter looks one
  // further on: with five choices, (4 + 1) % 5 is 0.
  if (!was_open) start = {.choice = choices.current.value_or(choices.count - 1)};
  const auto asked_for = choice_by_keys(ctx, start, choices);
  const Response shown = area.show(ctx, [&](Ui& ui) {
    trap_focus(ctx, ui.layer());
    name_layer(ui, WidgetDetails::Menu, "");
    // The focus moves into the list if the keyboard opened it, or at the first arrow or matching
    // key while the focus is still elsewhere. A list opened by mouse otherwise leaves it alone.
    const bool begins = by_keyboard || ((has_arrow || asked_for) && focused_layer(ctx) != ui.layer());
    if (begins) box.request_focus();  // so that it gets the keyboard back when the list closes
    list_frame().show(ui, [&](Ui& ui) {
      ui.spacing() = {};
      // Takes off the frame's inner margin of 4 on both sides, so that the list is as wide as the
      // box.
      ui.set_width(box.rect.width() - 8);
      // Scrolls to the current choice only while the list opens. In every pass it would pull the
      // user's own scrolling back.
      const bool just_opened = !was_open || ui.sizing_pass();
      ScrollArea{.id = list.with("rows"), .max_size = {1e9f, look.list_height}, .animated = false}.show(
          ui, [&](Ui& ui) {
            ui.set_min_width(ui.available_width());
            for (size_t i = 0; i < choices.count; ++i) {
              const Response option = draw_option(ui, choices.at(i), choices.current == i, just_opened);
              if (begins && choices.current == i) option.request_focus();
              // Comes after the focus request for the current choice, as the one asked for by key
              // goes first.
              if (asked_for == i) move_focus(ctx, option.id);
              if (option.clicked()) chosen = i;
            }
          });
    });
  });
  // Within the same order, the list is tied to the box's layer.
  if (shown.layer.order == ui.layer().order) ctx.set_sublayer(ui.layer(), shown.layer);
  walk_with_arrows(ctx, shown.layer);

  const PointerState& pointer = ctx.input().pointer;
  // A press on the box doesn't count as outside: it would close the list here, and the click that
  // follows would open it again.
  const bool pressed_outside = pointer.any_pressed() && pointer.interact_pos &&
                               !shown.rect.contains(*pointer.interact_pos) && !box.rect.contains(*pointer.interact_pos);
  if (pressed_outside) open_layers::take_press(ctx);
  // Enter closes the list without an answer if the focus isn't in it. The list must have been open
  // before, or the Enter that opened it could close it at once.
  const bool keeps_current = was_open && focused_layer(ctx) != shown.layer && ctx.input().consume(Key::Enter);
  // Escape is tested last, so it is consumed only if nothing else closes the list.
  if (chosen || keeps_current || pressed_outside || ctx.input().consume(Key::Escape)) ctx.close_popup();
  return chosen;
}

}
