/*
 * Takes what was dropped on the window in this frame and hands it to the message box of the
 * channel on screen, and paints a hint over the whole window while files hover above it. The drop
 * is moved out of the context before anything is checked, so one that meets an early return is
 * gone and can't turn up in a later frame.
 */
#include "ui/composer/file_drop.h"

#include <utility>

#include "app/account/session.h"
#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/dropped.h"
#include "ui/composer/paste.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/open_layers.h"

namespace ui::composer {
namespace {

// The area lies in the tooltip layer and isn't interactable, so it darkens the window without
// becoming a target itself.
void paint_hint(App& app, Context& ctx, Snowflake channel) {
  constexpr Vec2 CARD{320, 200};
  constexpr float MARGIN = 16;
  const Rect window = ctx.screen_rect();
  const Area area{.id = Id::of("file_drop"), .order = Order::Tooltip, .pos = window.min, .interactable = false};
  area.show(ctx, [&](Ui& ui) {
    ui.allocate(window.size());
    const Rect card = Rect::around(window.center(), CARD);
    const FontSpec font = fonts::bold(20);
    ui.painter().rect(window, {}, palette::black(160));
    ui.painter().rect(card, CornerRadii::same(12), palette::current().accent.scaled(0.9f), {1.5f, palette::WHITE});
    // Only a channel that belongs to a guild gets the "#"; others show their bare name.
    const std::string name =
        (store::guild_of(app.store(), channel) ? "#" : "") + std::string(store::channel_name(app.store(), channel));
    // The title gets the card's width less both margins: 320 - 2 * 16 = 288.
    const std::string title =
        cut_to_width(ui, i18n::translate_format("Upload to {name}", {{"name", name}}), font, CARD.x - 2 * MARGIN);
    // `paint_line` starts at the left edge, so half the measured width is taken off: a title 200
    // wide starts 100 left of the center.
    const Vec2 left = card.center() - Vec2{text_width(ui, title, font) / 2, 14};
    paint_line(ui, left, title, font, palette::WHITE);
    ui.painter().text(card.center() + Vec2{0, 18}, CENTER, i18n::translate("Up to 10 files"), fonts::plain(14),
                      palette::WHITE);
  });
}

}

void draw_file_drop(App& app, Context& ctx) {
  const auto dropped = std::exchange(toolkit::dropped(ctx), {});  // nothing after this could take them
  const app::Place& place = app::place(app);
  if (!app.state<app::Session>().wanted) return;  // the login screen hides the channel
  if (!place.channel || place.home || open_layers::front_window(ctx)) return;
  if (!ctx.input().hovered_files.empty()) paint_hint(app, ctx, *place.channel);
  if (!dropped) return;
  // Asked for before the permission check, so the chat is revealed even when the drop ends in the
  // error toast.
  app.later(app::reveal_chat);
  if (!store::can_send_messages(app.store(), *place.channel))
    return app::toast_error(app, "You do not have permission to send messages in this channel.");
  await_dropped(app, *place.channel, *dropped);
}

}
