#include "app/messages/send_message.h"

#include <atomic>

#include "app/awaited_channels.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/outbox.h"
#include "app/messages/outgoing_emoji.h"
#include "app/messages/outgoing_mentions.h"
#include "app/messages/read_marks.h"
#include "app/messages/scheduled_messages.h"
#include "app/navigation.h"
#include "app/settings/expression_settings.h"
#include "app/settings/plugins.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "local/prefs/chat.h"
#include "store/channels.h"
#include "store/users.h"
#include "text/emoji/emoji.h"
#include "text/format/local_time.h"
#include "toolkit/context.h"

namespace app {
namespace {

bool is_complete(const HeldMessage& message) {
  return message.written.all.empty();
}

// False: a plug-in has blocked it, and the user has been told.
bool send_now(App& app, Snowflake channel, const HeldMessage& held) {
  if (place(app).channel == channel) {
    app.state<UnreadMarker>() = {};
    go_to_newest(app);
  }
  app.state<ScrollAnchors>().by_channel.erase(channel);

  OutgoingMessage message{.channel_id = channel,
                          .content = as_sent(app, channel, held.written.text),
                          .nonce = to_string(make_nonce()),
                          .attachments = held.files};
  if (const auto& reply = held.reply; reply.message) {
    message.message_reference = {store::guild_of(app.store(), channel), *reply.message, channel};
    if (!reply.mention) message.allowed_mentions.emplace();
  }
  if (!let_plugins_change(app, message)) return false;
  note_emoji_uses(app, emoji::emoji_use_keys(message.content), EmojiUse::Message);
  post(app, std::move(message), held.once_arrived);
  return true;
}

void leave_queue(App& app, Snowflake channel, HeldMessage message) {
  std::string& text = message.written.text;
  text = std::string(text::trim(text));
  if (text.empty() && message.files.empty()) return give_back_draft(app, channel, std::move(message));
  const bool is_too_long = utf16_length(text) > length_limit(app);
  if (is_too_long) toast_error(app, "Your message is too long.");
  const bool has_left = !is_too_long && (message.send_at ? schedule_message(app, channel, text, message.send_at)
                                                         : send_now(app, channel, message));
  if (!has_left) give_back_draft(app, channel, std::move(message));
}

// Sends messages up to the first one that still waits for something.
void empty_queue(App& app, Snowflake channel, std::vector<HeldMessage>& held) {
  while (!held.empty() && is_complete(held.front())) {
    HeldMessage next = std::move(held.front());
    held.erase(held.begin());
    leave_queue(app, channel, std::move(next));
  }
}

}

void send_message(App& app, Snowflake channel, HeldMessage message) {
  if (!app.store()->me) return give_back_draft(app, channel, std::move(message));
  auto& held = draft(app, channel).outbox.held;
  held.push_back(std::move(message));
  empty_queue(app, channel, held);
}

bool send_message(App& app, Snowflake channel, std::string text, std::vector<FileUpload> files) {
  if (!app.store()->me) return false;
  HeldMessage message{.written = {std::move(text)}, .files = std::move(files)};
  if (place(app).channel == channel) message.reply = std::exchange(draft(app, channel).reply, {});
  send_message(app, channel, std::move(message));
  return true;
}

void message_user(App& app, Snowflake user, toolkit::TextGaps text) {
  const Snowflake channel = conversation_with(app, user);
  open_view(app, {}, channel);
  if (!text.text.empty() || !text.all.empty()) send_message(app, channel, {.written = std::move(text)});
}

void message_user_in_passing(App& app, Snowflake user, std::string text, std::string once_arrived) {
  send_message(app, conversation_with(app, user),
               {.written = {std::move(text)}, .once_arrived = std::move(once_arrived)});
}

void send_held_messages(App& app, toolkit::Context&) {
  if (!app.store()->me) return;
  for (auto& [channel, draft] : own_drafts(app)) empty_queue(app, channel, draft.outbox.held);
}

void take_back(App& app, Snowflake channel, const HeldMessage& message) {
  auto& held = draft(app, channel).outbox.held;
  const auto place = held.begin() + (&message - held.data());
  HeldMessage unsent = std::move(*place);
  held.erase(place);
  give_back_draft(app, channel, std::move(unsent));
}

void stop_waiting(App& app, Snowflake channel) {
  const auto& held = draft(app, channel).outbox.held;
  for (size_t i = held.size(); i-- > 0;)
    if (!is_complete(held[i])) take_back(app, channel, held[i]);
  toolkit::waiting_fields(app.ctx()).erase(message_box(app, channel));
}

size_t utf16_length(std::string_view text) {
  size_t units = 0;
  for (const char byte : text) units += (uint8_t(byte) & 0xC0) != 0x80 ? 1 + (uint8_t(byte) >= 0xF0) : 0;
  return units;
}

size_t length_limit(App& app) {
  const auto& me = app.store()->me;
  return me && me->premium_type == 2 ? 4000 : 2000;
}

std::string as_sent(App& app, Snowflake channel, std::string_view typed) {
  std::string text = replace_shortcodes(app.store(), channel, typed, app.state<prefs::Chat>().skin_tone);
  return resolve_mentions(app.store(), channel, std::move(text));
}

bool let_plugins_change(App& app, OutgoingMessage& message) {
  if (run_before_send_hooks(plugin_host(app), message)) return true;
  toast(app, "A Plindor plugin blocked this message.");
  return false;
}

Snowflake make_nonce() {
  static std::atomic<uint64_t> counter = 0;
  return {discord::model::snowflake_at(format::now_ms()).value | (counter++ & 0xFFF)};
}

void go_to_newest(App& app) {
  cancel_jump(app);
  app.state<StickToNewest>().until = app.ctx().input().time + 1;
}

}
