#include "ui/call/incoming_call.h"

#include <algorithm>
#include <array>
#include <utility>

#include "app/messages/chat_sight.h"
#include "calls/ringing.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/keyboard.h"
#include "toolkit/widget_details.h"
#include "ui/call/call_pieces.h"
#include "ui/call/dm_call_panel.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/popout.h"

namespace ui::call {
namespace {

using Buttons = std::array<Id, 2>;  // from left to right

constexpr Buttons ON_CARD{Id::of("incoming_call", "Decline"), Id::of("incoming_call", "Join Call")};
constexpr Buttons IN_PANEL{JOIN_BUTTON, DECLINE_BUTTON};

// From anywhere, the first Tab leads to a ringing call's buttons, and after them back to where the keyboard was. This
// starts again once the user has done something else or changed direction.
struct Detour {
  std::optional<Snowflake> call;
  std::optional<Id> from{};              // what had the keyboard before its buttons, if anything
  std::optional<bool> goes_backwards{};  // the direction; none: the next Tab leads to the buttons
};

// The conversation may not be known yet: if the user had closed it, the call is announced first.
const User* caller_of(const store::Store& store, Snowflake id, const Channel* channel) {
  for (const Snowflake member : store::voice_members(store, id))
    if (const User* user = store::user(store, member); user && !store::is_me(store, member)) return user;
  return channel && !channel->recipients.empty() ? &channel->recipients.front() : nullptr;
}

Response round_button(Ui& ui, Vec2 center, const char* name, const char* icon, float glyph, Shades fill) {
  constexpr float RADIUS = 28;
  return icon_button_at(ui, Rect::around(center, {2 * RADIUS, 2 * RADIUS}), Id::of("incoming_call", name), icon,
                        {.glyph = glyph, .tooltip = name, .fill = fill, .ink = WHITE_INK, .radius = RADIUS})
      .must_be_seen();
}

void draw_card(App& app, Ui& ui, Snowflake id) {
  constexpr float AVATAR = 80;
  const auto& colours = palette::current();
  const Channel* channel = store::channel(app.store(), id);
  const User* caller = caller_of(app.store(), id, channel);
  const std::string_view name = channel  ? store::channel_display_name(app.store(), *channel)
                                : caller ? display_name(*caller)
                                         : i18n::translate("Unknown");
  const Response whole = ui.allocate({232, 286});
  tell_incoming_call(whole, name);
  const Rect card = whole.rect;
  const float middle = card.center().x;

  const Rect avatar = Rect::around({middle, card.min.y + 80}, {AVATAR, AVATAR});
  paint_ringing_rings(ui, avatar.center(), AVATAR / 2);
  caller ? paint_avatar(ui, avatar, *caller) : paint_avatar(ui, avatar, "", name);
  paint_centred_line(ui, {middle, avatar.max.y + 34}, name, fonts::bold(20), colours.header_primary, card.width() - 24);
  ui.painter().text({middle, avatar.max.y + 60}, CENTER, i18n::translate("Incoming Call…"), fonts::plain(14),
                    colours.text_muted);

  if (round_button(ui, {middle - 40, card.max.y - 48}, "Decline", icons::CLOSE, 20, LEAVE_FILL).clicked())
    app.later([=](App& app) { voice_call::decline_call(app, id); });
  if (round_button(ui, {middle + 40, card.max.y - 48}, "Join Call", icons::CALL, 24, JOIN_FILL)
          .must_be_seen()
          .clicked())
    app.later([=](App& app) { voice_call::accept_call(app, id); });
}

// The card takes neither the keyboard nor Escape: the user may be in the middle of a sentence.
void show_card(App& app, Context& ctx, Snowflake channel) {
  const Area area{.id = Id::of("incoming_call"), .order = Order::Foreground, .anchor = std::pair{CENTER, Vec2{}}};
  Frame frame = frames::popout();
  frame.corners = CornerRadii::same(12);
  area.show(ctx, [&](Ui& ui) { frame.show(ui, [&](Ui& ui) { draw_card(app, ui, channel); }); });
}

// True: backwards, with Shift. None: Tab wasn't pressed.
std::optional<bool> pressed_tab(const InputState& input) {
  for (const Event& event : input.events)
    if (const auto* press = std::get_if<event::KeyPress>(&event); press && press->pressed && press->key == Key::Tab)
      return press->modifiers.shift;
  return {};
}

bool ends_walk(const Event& event) {
  const auto* key = std::get_if<event::KeyPress>(&event);
  return (key && key->pressed && key->key != Key::Tab) || writes_text(event) ||
         std::holds_alternative<event::PointerPress>(event);
}

void lead_to(Context& ctx, const Buttons& buttons, Detour& detour) {
  const Id focused = ctx.focused().value_or(Id{});
  const auto backwards = pressed_tab(ctx.input());
  if (std::ranges::count(buttons, focused)) {
    const bool leaves = backwards && detour.from && focused == (*backwards ? buttons.front() : buttons.back());
    if (!leaves) return;
    move_focus(ctx, *std::exchange(detour.from, {}));
    if (std::exchange(detour.goes_backwards, backwards) != backwards) ctx.input().consume(Key::Tab);
    return;
  }
  detour.from.reset();
  if (std::ranges::any_of(ctx.input().events, ends_walk)) detour.goes_backwards.reset();
  if (!backwards || detour.goes_backwards == backwards || !is_in_reach(ctx, buttons.front())) return;
  ctx.input().consume(Key::Tab);
  detour.from = focused;
  detour.goes_backwards = backwards;
  move_focus(ctx, *backwards ? buttons.back() : buttons.front());
}

}

void draw_incoming_call(App& app, Context& ctx) {
  const auto channel = voice_call::incoming_ring(app);
  auto& detour = app.state<Detour>();
  if (detour.call != channel) detour = {channel};
  if (!channel) return;
  const bool is_open = app::chat_in_sight(app) == channel;  // the panel above its messages shows the call
  if (!is_open) show_card(app, ctx, *channel);
  lead_to(ctx, is_open ? IN_PANEL : ON_CARD, detour);
}

}
