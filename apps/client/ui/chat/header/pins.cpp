/*
 * Shows a channel's pinned messages in a popout and keeps the loaded list in step with changes.
 * One state holds the channel, another the button's rect, which the header has to note before draw
 * can place the popout. Opening sets the channel, registers the list to be kept up to date and
 * asks for it again; draw then loads and paints it until the popout closes. drop and find work on
 * the loaded list of the open channel, while pins_changed reloads whichever channel the event
 * names.
 */
#include "ui/chat/header/pins.h"

#include <optional>
#include <vector>

#include "app/messages/message_copies.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/settings/plugin_effects.h"
#include "base/json/reader.h"
#include "discord/routes/messages.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/chat/actions/confirm_dialog.h"
#include "ui/chat/message/preview_rows.h"
#include "ui/chat/message/spoken_message.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/popout.h"

namespace ui::chat::pins {
namespace {

constexpr float WIDTH = 420;

// There is no separate flag for being open: the popout is open exactly while channel has a value,
// and assigning {} closes it.
struct PinsPopout {
  std::optional<Snowflake> channel;
  static constexpr auto lives = app::Lives::Channel;
};

// Kept apart from PinsPopout, so that closing the popout, which resets that state, doesn't lose
// the button's place.
struct PinsButton {
  Rect rect;
};

// Falls back to the older route, since some servers don't know the newer one.
app::Loaded<MessageList> load(App& app, Snowflake channel) {
  const auto pins = app::load(app, routes::pins(channel));
  // A temporary error doesn't count, as the newer route may still answer. While the page is
  // loading there is no error either, so the older route isn't asked too early.
  const bool is_unknown = pins.error && !pins.error->is_temporary();
  return is_unknown ? app::load(app, routes::legacy_pins(channel)) : pins;
}

// Only looks for a list that is already there and starts no request. Null means that the popout is
// closed or that neither route has been loaded. The newer route goes first, as in load.
app::MessageCopies* loaded(App& app) {
  const auto channel = app.state<PinsPopout>().channel;
  if (!channel) return nullptr;
  MessageList* pins = app::find_loaded(app, routes::pins(*channel));
  if (!pins) pins = app::find_loaded(app, routes::legacy_pins(*channel));
  return pins ? &pins->messages : nullptr;
}

// Covers both routes, as it isn't known here which of them served the list.
void reload(App& app, Snowflake channel) {
  app::reload(app, routes::pins(channel));
  app::reload(app, routes::legacy_pins(channel));
}

void draw_title(Ui& ui) {
  const auto& colours = palette::current();
  Frame{.inner = Margin::same(16)}.show(ui, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      ui.spacing().x = 8;
      paint_icon(ui.painter(), ui.allocate({24, 24}).rect.center(), icons::PIN, 24, colours.interactive_normal);
      label(ui, "Pinned Messages", fonts::bold(20), colours.header_primary);
    });
  });
}

bool row_button(Ui& ui, const Rect& rect, Id id, const char* icon, const char* name) {
  const auto& colours = palette::current();
  const Shades fill{palette::faint(31), palette::faint(61)}, ink{colours.header_primary, colours.header_primary};
  ui.painter().rect(rect, CornerRadii::same(8), colours.bg_window);  // hides the message behind it
  // An empty icon asks for a button with words, as Jump does.
  if (*icon)
    return icon_button_at(ui, rect, id, icon, {.glyph = 16, .tooltip = name, .fill = fill, .ink = ink, .radius = 8})
        .clicked();
  return button_at(ui, rect, id, name, {.kind = ButtonKind::Neutral, .bold = false, .fill = fill}).clicked();
}

// The buttons are visible only under the pointer or with the focus, but they are always there, so that Tab reaches
// them.
void draw_row_buttons(App& app, Ui& ui, const Rect& row, const Message& message) {
  constexpr float HEIGHT = 32, UNPIN = 32, TO_EDGE = 8, GAP = 4;
  const Vec2 corner{row.max.x - TO_EDGE, row.min.y + TO_EDGE};
  // Copied so that the deferred actions hold only ids and not the message, which a reload may
  // remove from the list.
  const Snowflake channel = message.channel_id, id = message.id;
  // The ids are made from the message's id before the buttons exist, so that the focus can be
  // tested before anything is painted.
  const Id unpin_id = Id::of("pin_remove", id), jump_id = Id::of("pin_jump", id);
  const bool has_focus = ui.ctx().has_focus(unpin_id) || ui.ctx().has_focus(jump_id);
  const float opacity = ui.painter().opacity();
  if (!has_focus && !ui.pointer_over(row)) ui.painter().set_opacity(0);

  // The right edge of the next button. Unpin moves it left by 32 + 4 = 36; without the permission
  // to pin, Jump takes the corner itself.
  float right = corner.x;
  chat::tell_message_with_next(app, ui, message);
  if (store::can_pin_messages(app.store(), channel)) {
    const Rect unpin{{right - UNPIN, corner.y}, {right, corner.y + HEIGHT}};
    if (row_button(ui, unpin, unpin_id, icons::CLOSE, "Unpin"))
      app.later([=](App& app) { chat::ask_to_pin(app, channel, id, false); });
    right -= UNPIN + GAP;
  }
  chat::tell_message_with_next(app, ui, message);
  const float width = std::max(60.f, button_width(ui, "Jump", {.bold = false}));
  const Rect jump{{right - width, corner.y}, {right, corner.y + HEIGHT}};
  if (row_button(ui, jump, jump_id, "", "Jump")) {
    app.later([=](App& app) { app::jump_to_message(app, channel, id); });
    popout::close(ui);
  }
  // The rows that follow use the same painter and would be invisible too if this weren't restored.
  ui.painter().set_opacity(opacity);
}

void draw_pins(App& app, Ui& ui, const std::vector<Message>& pins) {
  ui.space(8);
  Frame{.inner = Margin::xy(8, 0)}.show(ui, [&](Ui& ui) {
    ui.spacing().y = 0;
    for (const Message& message : pins) {
      // The scope's id comes from the message, so a row keeps its identity when others above it
      // are removed.
      const Response row =
          ui.scope(Id::of("pin", message.id), [&](Ui& ui) { chat::draw_pinned_message(app, ui, message); });
      // Comes after the message because it needs the row's rect, and so that the buttons are
      // painted on top.
      draw_row_buttons(app, ui, row.rect, message);
      ui.space(8);
    }
  });
}

void draw_nothing(App& app, Ui& ui, Snowflake channel) {
  const auto& colours = palette::current();
  const bool is_private = !store::guild_of(app.store(), channel);
  // In an area 136 high the centre lies at 68 + 8 = 76, so the circle of radius 56 reaches from 20
  // to 132.
  const Vec2 center = ui.allocate({ui.available_width(), 136}).rect.center() + Vec2{0, 8};
  ui.painter().circle(center, 56, palette::faint(20));
  paint_icon(ui.painter(), center, icons::PIN, 64, colours.interactive_muted);
  ui.space(20);
  ui.centered_column([&](Ui& ui) {
    label(ui, "This channel doesn't have any\npinned messages... yet.", fonts::medium(16), colours.text_normal);
  });
  ui.space(32);
  const Frame box{.inner = Margin::xy(16, 26), .corners = CornerRadii::same(8), .fill = palette::faint(31)};
  box.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    ui.centered_column([&](Ui& ui) {
      label(ui, "Protip:", fonts::bold(14), palette::legible({69, 196, 107, 255}));
      label(ui,
            is_private ? "Anyone in this conversation can pin a message from its context menu."
                       : "Users with the ‘Pin Messages’ permission can pin a message from its context menu.",
            fonts::medium(14), colours.text_normal);
    });
  });
}

void draw_contents(App& app, Ui& ui, PinsPopout& popout) {
  const auto pins = load(app, *popout.channel);
  // Comes before the test for an empty list, so that a channel whose pins are all by hidden people
  // shows the text for no pins and not a blank space.
  if (pins)
    std::erase_if(pins->messages, [&](const Message& pin) { return app::hides_messages_of(app, pin.author.id); });
  if (pins && !pins->messages.empty()) return draw_pins(app, ui, pins->messages);
  if (pins) return draw_nothing(app, ui, *popout.channel);
  Frame{.inner = {.left = 16, .right = 16, .bottom = 16}}.show(ui, [&](Ui& ui) { not_loaded(ui, pins); });
}

}

void note_button(App& app, const Rect& rect) {
  app.state<PinsButton>().rect = rect;
}

void open(App& app, Snowflake channel) {
  app.state<PinsPopout>() = {.channel = channel};
  // Passes the function and not a list: it looks the list up through the channel set above, which
  // is why that has to come first.
  app::keep_up_to_date(app, loaded);
  reload(app, channel);
}

void toggle(App& app, Snowflake channel) {
  // Closes an open popout whatever channel is passed.
  if (is_open(app)) return void(app.state<PinsPopout>() = {});
  open(app, channel);
}

bool is_open(App& app) {
  return app.state<PinsPopout>().channel.has_value();
}

void draw(App& app, Context& ctx) {
  constexpr float BESIDE_BUTTON = 5, BELOW_BUTTON = 32, LEAST_HEIGHT = 120;
  auto& popout = app.state<PinsPopout>();
  if (!popout.channel) return;
  // A screen 900 high allows 720 - 56 = 664. Below a height of 220 the minimum of 120 takes over.
  const float most_height = std::max(ctx.screen_rect().height() * 0.8f - 56, LEAST_HEIGHT);
  const Rect button = app.state<PinsButton>().rect;
  // With a button that ends at x 632, the popout starts at 632 + 5 - 420 = 217 and so ends 5 to
  // the right of the button.
  const popout::Popout place{.id = "pins_popout",
                             .at = {button.max.x + BESIDE_BUTTON - WIDTH, button.center().y + BELOW_BUTTON},
                             .opener = button,
                             .width = WIDTH};
  const bool open = popout::show(ctx, place, [&](Ui& ui) {
    ui.spacing() = {};
    draw_title(ui);
    const ScrollArea area{.id = Id::of("pins", *popout.channel), .max_size = {WIDTH, most_height}};
    area.show(ui, [&](Ui& ui) { draw_contents(app, ui, popout); });
  });
  // popout refers to the stored state, so this also changes what is_open answers. It has to wait
  // until show has returned, because the drawing inside reads the channel.
  if (!open) popout = {};
}

// Takes the message off the list without waiting for a reload. Does nothing if the popout is
// closed or its list isn't loaded.
void drop(App& app, Snowflake message) {
  if (auto* pins = loaded(app)) std::erase_if(*pins, [=](const Message& pin) { return pin.id == message; });
}

// The pointer goes into the loaded list, so it must not be kept across a reload or a drop.
const Message* find(App& app, Snowflake message) {
  const auto* pins = loaded(app);
  if (!pins) return nullptr;
  const auto found = std::ranges::find(*pins, message, &Message::id);
  return found == pins->end() ? nullptr : &*found;
}

void pins_changed(App& app, json::Reader& reader) {
  const auto channel = id_from(reader.value()["channel_id"]);
  // An event without a usable channel id is ignored. The others reload their channel whether or
  // not the popout shows it.
  if (channel) reload(app, *channel);
}

}
