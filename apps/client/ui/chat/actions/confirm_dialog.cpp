/*
 * Puts a question between a request to delete, pin or unpin a message and the change itself. Both
 * entry points go through ask, which either carries the change out at once or fills the
 * ConfirmDialog state. While that state names a message, draw_confirm_dialog shows the modal on
 * each call; once it is answered, the state is cleared and a confirmed change goes to carry_out
 * through app.later. The state holds one question, so a new one replaces the old.
 */
#include "ui/chat/actions/confirm_dialog.h"

#include "app/messages/message_actions.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/header/pins.h"
#include "ui/chat/message/message_row.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::chat {
namespace {

enum class Change : uint8_t { Delete, Pin, Unpin };

struct ConfirmDialog {
  std::optional<Snowflake> message;
  Snowflake channel;
  Change change = Change::Delete;
  std::optional<Message> old_pin;  // a copy of a pinned message that is older than the loaded history
  // Whether the store had the message when the question was asked. Without this, a message that
  // has vanished since would look like an old one that was never loaded.
  bool is_loaded = false;
  static constexpr auto lives = app::Lives::Channel;
};

void carry_out(App& app, Snowflake channel, Snowflake message, Change change) {
  if (change == Change::Delete) return app::delete_message(app, channel, message);
  // Comes before the request, so that an open list of pins loses the message without waiting for
  // the service.
  if (change == Change::Unpin) pins::drop(app, message);
  app::pin_message(app, channel, message, change == Change::Pin);
}

void ask(App& app, Snowflake channel, Snowflake id, Change change) {
  const Message* message = store::message(app.store(), channel, id);
  // A message the store doesn't have counts as sent, so an old pin is still asked about. One that
  // is pending or failed is dealt with at once, as if Shift were held.
  const bool was_sent = !message || (!message->pending && !message->failed);
  if (app.ctx().input().modifiers.shift || !was_sent) return carry_out(app, channel, id, change);
  const Message* pin = message ? nullptr : pins::find(app, id);
  app.state<ConfirmDialog>() = {id, channel, change, pin ? std::optional(*pin) : std::nullopt, message != nullptr};
}

std::string question(const store::Store& store, const ConfirmDialog& dialog) {
  switch (dialog.change) {
  case Change::Delete:
    return std::string(i18n::translate("Are you sure you want to delete this message?"));
  case Change::Unpin:
    return std::string(i18n::translate("You sure you want to remove this pinned message?"));
  // Answered below, since this text names the place: "#general" for a guild's channel called
  // general, "this conversation" where there is no guild.
  case Change::Pin:
    break;
  }
  const std::string place = store::guild_of(store, dialog.channel)
                                ? "#" + std::string(store::channel_name(store, dialog.channel))
                                : std::string(i18n::translate("this conversation"));
  return i18n::translate_format(
      "Hey, just double-checking that you want to pin this message to {place} for posterity and greatness?",
      {{"place", place}});
}

void draw_preview(App& app, Ui& ui, const Message& message) {
  constexpr float HIGHEST = 240;
  const Frame box{.inner = Margin::xy(0, 10), .corners = CornerRadii::same(3), .fill = palette::current().bg_tertiary};
  box.show(ui, [&](Ui& ui) {
    const ScrollArea area{.id = Id::of("confirm_preview"), .max_size = {ui.available_width(), HIGHEST}};
    const RowLook look{.body = {.colour = palette::current().text_normal, .is_preview = true}};
    area.show(ui, [&](Ui& ui) { draw_cozy_row(app, ui, message, look); });
  });
}

modal::Dialog look_of(Change change) {
  modal::Dialog dialog{.id = "confirm_message",
                       .kind = ButtonKind::Danger,
                       .width = 480,
                       .foot = modal::Foot::Halves,
                       .enter_confirms = true};
  switch (change) {
  case Change::Delete:
    dialog.title = "Delete Message";
    dialog.confirm = "Delete";
    break;
  case Change::Pin:
    dialog.title = "Pin It. Pin It Good.";
    dialog.confirm = "Oh yeah. Pin it";
    dialog.kind = ButtonKind::Primary;
    break;
  case Change::Unpin:
    dialog.title = "Unpin Message";
    dialog.confirm = "Remove it please!";
    break;
  }
  return dialog;
}

}

void ask_to_delete(App& app, Snowflake channel, Snowflake message) {
  ask(app, channel, message, Change::Delete);
}

void ask_to_pin(App& app, Snowflake channel, Snowflake message, bool pinned) {
  // The flag is the state wanted, not the present one: false asks to unpin.
  ask(app, channel, message, pinned ? Change::Pin : Change::Unpin);
}

void draw_confirm_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<ConfirmDialog>();
  if (!dialog.message) return;
  const Message* message = store::message(app.store(), dialog.channel, *dialog.message);
  // Only a message that was loaded closes its question by vanishing. One that wasn't falls back on
  // old_pin or, without that, on a question with no preview.
  if (!message && dialog.is_loaded) return void(dialog = {});  // somebody else deleted it
  if (!message && dialog.old_pin) message = &*dialog.old_pin;
  const auto answer = modal::show(ctx, look_of(dialog.change), [&](Ui& ui) {
    label(ui, question(app.store(), dialog), fonts::plain(16), palette::current().header_secondary);
    ui.space(8);
    if (message) draw_preview(app, ui, *message);
  });
  if (answer == modal::Open) return;
  // The callback takes its own copy, since the state behind the reference is cleared right below.
  if (answer == modal::Confirmed)
    app.later([=, asked = dialog](App& app) { carry_out(app, asked.channel, *asked.message, asked.change); });
  dialog = {};
}

}
