#include "ui/widgets/modal.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/waiting_dots.h"

namespace ui::modal {

namespace {

constexpr float FOOT_ROOM = 120;  // what a dialog needs besides its body, at least
constexpr float TO_EDGE = 8;
constexpr float EDGE_ROOM = 64;  // what a dialog without a foot needs besides its body

// The scroll bars of lists are in the dialog's margin, since the lists have switches at the end of their rows.
constexpr float BESIDE_LISTS = -12;

bool is_busy(const Dialog& dialog) {
  return dialog.opening && dialog.opening->is_sending();
}

ButtonLook confirm_look(const Dialog& dialog) {
  return {
      .kind = dialog.kind, .enabled = dialog.enabled, .busy = is_busy(dialog), .min_size = {96, dialog.button_height}};
}

bool confirms(const Dialog& dialog, const Response& button) {
  return (dialog.must_be_seen ? button.must_be_seen() : button).clicked();
}

bool has_close_button(const Dialog& dialog) {
  return dialog.has_close_button || dialog.foot == Foot::Halves || dialog.foot == Foot::None;
}

void draw_head(Ui& ui, const Dialog& dialog) {
  const palette::Palette& colours = palette::current();
  if (dialog.title.empty()) return;
  const Frame beside_close_button{.inner = has_close_button(dialog) ? Margin{0, 24, 0, 0} : Margin{}};
  beside_close_button.show(ui, [&](Ui& ui) { label(ui, dialog.title, fonts::bold(20), colours.header_primary); });
  if (!dialog.subtitle.empty()) {
    ui.space(8);
    label(ui, dialog.subtitle, fonts::plain(16), colours.text_muted);
  }
  ui.space(16);
}

// One button at the right, and a way to cancel on its left.
void draw_foot_row(Ui& ui, const Dialog& dialog) {
  ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
    ui.spacing().x = 8;
    if (dialog.confirm.empty()) {
      if (button(ui, dialog.cancel, confirm_look(dialog)).clicked()) dismiss(ui);
      return;
    }
    if (confirms(dialog, button(ui, dialog.confirm, confirm_look(dialog)))) confirm(ui);
    if (dialog.cancel.empty()) return;
    const bool plain = dialog.foot == Foot::Strip;
    const Response cancel =
        plain ? text_link(ui, dialog.cancel, palette::current().text_normal)
              : button(ui, dialog.cancel, {.kind = ButtonKind::Neutral, .min_size = {96, dialog.button_height}});
    if (cancel.clicked()) open_layers::say(ui, dialog.goes_back ? Back : Dismissed);
  });
}

void draw_foot_halves(Ui& ui, const Dialog& dialog) {
  constexpr float GAP = 8, HEIGHT = 40;
  const bool has_both = !dialog.confirm.empty();
  const float width = has_both ? (ui.available_width() - GAP) / 2 : ui.available_width();
  const Rect row = ui.allocate({ui.available_width(), HEIGHT}).rect;
  const Rect left = Rect::from_size(row.min, {width, HEIGHT});
  const ButtonLook cancel{.kind = has_both ? ButtonKind::Neutral : dialog.kind, .text_size = 16};
  if (button_at(ui, left, ui.id().with("cancel"), dialog.cancel, cancel).clicked()) dismiss(ui);
  if (!has_both) return;
  ButtonLook look = confirm_look(dialog);
  look.text_size = 16;
  if (is_busy(dialog)) look.ink = Colour{};  // dots replace the caption
  const Rect right = left.moved({width + GAP, 0});
  if (confirms(dialog, button_at(ui, right, ui.id().with("confirm"), dialog.confirm, look))) confirm(ui);
  if (is_busy(dialog)) paint_waiting_dots(ui, right.center(), palette::WHITE);
}

void draw_strip(Ui& ui, const Dialog& dialog) {
  const Frame strip{
      .inner = Margin::xy(16, 14), .corners = {.sw = 12, .se = 12}, .fill = palette::current().bg_secondary};
  strip.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    draw_foot_row(ui, dialog);
  });
}

void draw_contents(Ui& ui, const Dialog& dialog, Body body) {
  const bool has_strip = dialog.foot == Foot::Strip;
  const Vec2 spacing = ui.spacing();
  ui.spacing() = {};
  ui.set_width(std::min(dialog.width, ui.ctx().screen_rect().width() - 2 * TO_EDGE));
  const float around = dialog.foot == Foot::None ? EDGE_ROOM : FOOT_ROOM;
  const ScrollArea room{.max_size = {1e9f, ui.ctx().screen_rect().height() - around}};
  frames::keep_scroll_bar(ui);
  room.show(ui, [&](Ui& ui) {
    const Rect whole = ui.max_rect();
    const Frame padding{.inner = has_strip ? Margin::xy(16, 20) : Margin{24, 24, 24, 20}};
    padding.show(ui, [&](Ui& ui) {
      ui.set_min_width(ui.available_width());
      draw_head(ui, dialog);
      ui.scope([&](Ui& ui) {
        ui.spacing() = spacing;
        ui.style().scroll.outer_margin = BESIDE_LISTS;
        body(ui);
      });
    });
    if (!has_close_button(dialog)) return;
    // The close button scrolls with the page, so that it never covers anything.
    const Rect corner = Rect::from_size({whole.max.x - 48, whole.min.y + 8}, {40, 40});
    if (close_button_at(ui, corner, Id::of(dialog.id).with("close"), {.radius = 8}).clicked()) dismiss(ui);
  });
  if (dialog.foot == Foot::None) return;
  if (has_strip) return draw_strip(ui, dialog);
  const Frame padding{.inner = {24, 24, 0, 24}};
  padding.show(ui,
               [&](Ui& ui) { dialog.foot == Foot::Halves ? draw_foot_halves(ui, dialog) : draw_foot_row(ui, dialog); });
}

// While a form waits for its answer, the user may turn to something else, and back to the form with a press or Tab.
void follow_user(const InputState& input, const Dialog& dialog, const std::optional<Rect>& place) {
  const base::Opening& form = *dialog.opening;
  const bool presses = input.pointer.any_pressed();
  if (!form.is_sending()) {
    if (presses || input.key_pressed(Key::Tab)) form.set_left(false);
  } else if (dialog.closes_when_sent ? presses || has_typing(input) : pressed_outside(input, {place})) {
    form.set_left(true);
  }
}

Answer draw(Context& ctx, Id id, const Dialog& dialog, Body body) {
  if (dialog.opening) follow_user(ctx.input(), dialog, ctx.area_rect(id));
  const bool has_keys = !dialog.opening || !dialog.opening->is_left();
  if (is_busy(dialog) && (dialog.closes_when_sent || !has_keys)) return Open;
  if (is_busy(dialog) && open_layers::is_front(ctx, id)) hold_words(ctx);
  const bool was_open = is_focus_trapped_in(ctx, {Order::Foreground, id});
  const auto turn = has_keys ? open_layers::enter(ctx, id, open_layers::Kind::Dialog) : open_layers::Turn{id};
  if (turn.is_typed_in && !dialog.keeps_words) open_layers::note_words(ctx);
  const bool hears_enter =
      dialog.enter_confirms && turn.is_front && turn.is_settled && !turn.list_was_open && !ctx.focused();
  const bool can_confirm = dialog.enabled && !is_busy(dialog);
  const std::optional<Id> focused = ctx.focused();
  const Response backdrop = open_layers::paint_backdrop(ctx, id, dialog.dim, !is_busy(dialog));
  const Area area{.id = id, .order = Order::Foreground, .anchor = std::pair{CENTER, Vec2{}}};
  const Response shown = area.show(ctx, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Dialog, dialog.title.shown());
    frames::dialog().show(ui, [&](Ui& ui) { draw_contents(ui, dialog, body); });
  });
  ctx.set_sublayer(backdrop.layer, shown.layer);
  if (!has_keys && focused_layer(ctx) == shown.layer) ctx.request_focus({});
  // The dialog may have opened by itself. A user who types while no field has the keyboard may not have seen it yet.
  if (was_open && turn.is_front && !turn.list_was_open && !is_typing(ctx)) hold_words(ctx);

  // Escape wins over a confirmation of the same pass.
  const auto said = open_layers::heard<Answer>(ctx, id);
  if (open_layers::closed_by_escape(ctx, turn)) return Dismissed;
  // After Enter the field keeps the focus, since what it sent may be refused.
  if (focused && !ctx.focused() && ctx.input().key_pressed(Key::Enter)) ctx.request_focus(*focused);
  // Enter confirms only if the button could.
  if (said == Confirmed && !can_confirm) return Open;
  if (said) return *said;
  if (hears_enter && can_confirm && ctx.input().consume(Key::Enter))
    return dialog.confirm.empty() ? Dismissed : Confirmed;
  const bool has_words = turn.is_typed_in || (dialog.opening && dialog.opening->was_sent());
  const bool hears_click = dialog.closes_outside && !has_words;
  return hears_click && open_layers::closed_by_click(ctx, turn, backdrop) ? Dismissed : Open;
}

}

Answer show(Context& ctx, const Dialog& dialog, Body body) {
  const Id id = Id::of(dialog.id);
  const Answer answer = draw(ctx, id, dialog, body);
  if (answer != Open) open_layers::note_answered(ctx, id);
  return answer;
}

void confirm(Ui& ui) {
  open_layers::say(ui, Confirmed);
}

void dismiss(Ui& ui) {
  open_layers::say(ui, Dismissed);
}

}
