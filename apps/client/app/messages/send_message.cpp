#include "app/messages/send_message.h"

#include <atomic>

#include "app/awaited_channels.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "app/messages/outgoing_emoji.h"
#include "app/messages/outgoing_mentions.h"
#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "app/settings/expression_settings.h"
#include "app/settings/plugins.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "local/prefs/chat.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/users.h"
#include "text/emoji/emoji.h"
#include "text/format/local_time.h"
#include "toolkit/context.h"

namespace app {
namespace {

using discord::model::Message, drafts::ReplyTarget;

void add_reply(App& app, OutgoingMessage& message, const ReplyTarget& reply) {
  message.message_reference = {store::guild_of(app.store(), message.channel_id), *reply.message, message.channel_id};
  if (!reply.mention) message.allowed_mentions.emplace();
}

// Waits for what is still to be pasted into it, and for those before it that wait for the same.
bool send_in_turn(App& app, Snowflake channel, drafts::HeldMessage written) {
  if (!app.store()->me) return false;
  auto& held = draft(app, channel).held;
  if (held.empty() && written.written.all.empty()) return send_written(app, channel, std::move(written));
  held.push_back(std::move(written));
  return true;
}

void send_or_keep(App& app, Snowflake channel, const toolkit::TextGaps& text) {
  if (text.text.empty() && text.all.empty()) return;
  if (!send_in_turn(app, channel, {.written = text})) give_back_draft(app, channel, {.written = text});
}

}

Snowflake make_nonce() {
  static std::atomic<uint64_t> counter = 0;
  return {discord::model::snowflake_at(format::now_ms()).value | (counter++ & 0xFFF)};
}

void go_to_newest(App& app) {
  app.state<StickToNewest>().until = app.ctx().input().time + 1;
}

std::string as_sent(App& app, Snowflake channel, std::string_view typed) {
  std::string text = replace_shortcodes(app.store(), channel, typed, app.state<prefs::Chat>().skin_tone);
  return resolve_mentions(app.store(), channel, std::move(text));
}

bool send_message(App& app, Snowflake channel, std::string text, std::vector<FileUpload> files) {
  if (!app.store()->me) return false;
  drafts::HeldMessage written{.written = {std::move(text)}, .files = std::move(files)};
  if (place(app).channel == channel) written.reply = std::exchange(draft(app, channel).reply, {});
  return send_in_turn(app, channel, std::move(written));
}

bool send_without_reply(App& app, Snowflake channel, std::string text) {
  return send_in_turn(app, channel, {.written = {std::move(text)}});
}

bool send_written(App& app, Snowflake channel, drafts::HeldMessage written, std::string once_arrived) {
  if (place(app).channel == channel) {
    app.state<UnreadMarker>() = {};
    go_to_newest(app);
  }
  app.state<ScrollAnchors>().by_channel.erase(channel);

  OutgoingMessage message{.channel_id = channel,
                          .content = as_sent(app, channel, written.written.text),
                          .nonce = to_string(make_nonce()),
                          .attachments = std::move(written.files)};
  if (written.reply.message) add_reply(app, message, written.reply);
  if (text::trim(message.content).empty() && message.attachments.empty()) return true;
  if (!run_before_send_hooks(plugin_host(app), message)) {
    toast(app, "A Plindor plugin blocked this message.");
    if (auto& reply = draft(app, channel).reply; !reply.message) reply = written.reply;
    return false;
  }
  note_emoji_uses(app, emoji::emoji_use_keys(message.content), EmojiUse::Message);
  post(app, std::move(message), std::move(once_arrived));
  return true;
}

void message_user(App& app, Snowflake user, toolkit::TextGaps text) {
  const Snowflake channel = conversation_with(app, user);
  open_view(app, {}, channel);
  send_or_keep(app, channel, text);
}

void message_user_in_passing(App& app, Snowflake user, std::string text, std::string once_arrived) {
  const Snowflake channel = conversation_with(app, user);
  const drafts::HeldMessage written{.written = {std::move(text)}};
  if (!app.store()->me || !send_written(app, channel, written, std::move(once_arrived)))
    give_back_draft(app, channel, written);
}

void start_reply(App& app, Snowflake channel, Snowflake message) {
  const Message* replied = store::message(app.store(), channel, message);
  if (!replied) return;
  const Snowflake author = replied->author.id;
  const bool mention = !store::is_me(app.store(), author) && reply_mention_default(plugin_host(app), channel, author);
  draft(app, channel).reply = {message, mention};
  app.state<ComposerOrders>().focus = true;
}

void start_edit(App& app, Snowflake channel, Snowflake message) {
  const Message* edited = store::message(app.store(), channel, message);
  if (!edited) return;
  if (!edited->failed) return open_editor(app, channel, edited->id, edited->content);
  take_back(app, channel, edited->nonce);
  app.state<ComposerOrders>().focus = true;
}

}
