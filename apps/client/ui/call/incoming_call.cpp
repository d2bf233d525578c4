#include "ui/call/incoming_call.h"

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

struct Reached {
  std::optional<Snowflake> channel;  // whose ringing call the keyboard has been led to
};

// The conversation may not be known yet: whoever had closed it hears of the call first.
const User* caller_of(const store::Store& store, Snowflake id, const Channel* channel) {
  for (const Snowflake member : store::voice_members(store, id))
    if (const User* user = store::user(store, member); user && !store::is_me(store, member)) return user;
  return channel && !channel->recipients.empty() ? &channel->recipients.front() : nullptr;
}

Response round_button(Ui& ui, Vec2 center, const char* name, const char* icon, float glyph, Shades fill) {
  constexpr float RADIUS = 28;
  return icon_button_at(ui, Rect::around(center, {2 * RADIUS, 2 * RADIUS}), Id::of("incoming_call", name), icon,
                        {.glyph = glyph, .tooltip = name, .fill = fill, .ink = WHITE_INK, .radius = RADIUS});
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
  if (round_button(ui, {middle + 40, card.max.y - 48}, "Join Call", icons::CALL, 24, JOIN_FILL).clicked())
    app.later([=](App& app) { voice_call::accept_call(app, id); });
}

// It takes neither the keyboard nor Escape: the user may be in the middle of a sentence.
LayerId show_card(App& app, Context& ctx, Snowflake channel) {
  const Area area{.id = Id::of("incoming_call"), .order = Order::Foreground, .anchor = std::pair{CENTER, Vec2{}}};
  Frame frame = frames::popout();
  frame.corners = CornerRadii::same(12);
  return area.show(ctx, [&](Ui& ui) { frame.show(ui, [&](Ui& ui) { draw_card(app, ui, channel); }); }).layer;
}

}

void draw_incoming_call(App& app, Context& ctx) {
  const auto channel = voice_call::incoming_ring(app);
  auto& reached = app.state<Reached>().channel;
  if (!channel) reached.reset();
  if (!channel) return;
  const bool is_open = app::chat_in_sight(app) == channel;  // the panel above its messages shows the call
  const LayerId card = is_open ? LayerId{} : show_card(app, ctx, *channel);
  // It rings for seconds, and lies far from the message box in Tab's order: the first Tab leads to it from anywhere.
  if (reached == channel || (is_open && !is_in_reach(ctx, JOIN_BUTTON)) || !ctx.input().consume(Key::Tab)) return;
  reached = channel;
  is_open ? move_focus(ctx, JOIN_BUTTON) : step_focus(ctx, card, false);
}

}
