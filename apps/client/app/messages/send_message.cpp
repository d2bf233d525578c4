#include "app/messages/send_message.h"

#include <algorithm>
#include <atomic>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/outgoing_emoji.h"
#include "app/messages/outgoing_mentions.h"
#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "app/settings/expression_settings.h"
#include "app/settings/plugins.h"
#include "app/toasts.h"
#include "backend/commands/messages.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "discord/model/message_type.h"
#include "local/prefs/chat.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/users.h"
#include "text/emoji/emoji.h"
#include "text/format/local_time.h"
#include "toolkit/context.h"

namespace app {
namespace {

using discord::model::AllowedMentions, discord::model::Message, discord::model::OutgoingMessage,
    discord::model::OutgoingReference;
namespace message_type = discord::model::message_type;

// Waits for the conversation to be opened.
struct FirstMessage {
  Snowflake user;
  std::string text;
  bool in_passing = false;
  bool is_given_up = false;  // the conversation couldn't be made; should it open later, the text becomes its draft
};

struct FirstMessages {
  std::vector<FirstMessage> waiting;
};

void open_conversation(App& app, FirstMessage first) {
  send_command(app.link(), commands::OpenDm{first.user});
  app.state<FirstMessages>().waiting.push_back(std::move(first));
}

void add_reply(App& app, OutgoingMessage& message, const ReplyTarget& reply) {
  message.message_reference = {store::guild_of(app.store(), message.channel_id), *reply.message, message.channel_id};
  // Without this the service pings whom one replies to.
  if (!reply.mention) message.allowed_mentions = AllowedMentions{{"users", "roles", "everyone"}, false};
}

Message shown_copy(const store::Store& store, const OutgoingMessage& message, Snowflake id) {
  Message copy{.id = id,
               .channel_id = message.channel_id,
               .guild_id = store::guild_of(store, message.channel_id),
               .author = *store->me,
               .content = message.content,
               .timestamp = format::timestamp_of(format::now_ms()),
               .nonce = message.nonce};
  if (message.message_reference) {
    if (const Message* replied = store::message(store, message.channel_id, message.message_reference->message_id))
      copy.referenced_message = std::make_shared<const Message>(*replied);
  }
  copy.type = copy.referenced_message ? message_type::REPLY : message_type::PLAIN;
  copy.upload_count = uint32_t(message.attachments.size());
  copy.pending = true;
  return copy;
}

}

Snowflake make_nonce() {
  static std::atomic<uint64_t> counter = 0;
  return {discord::model::snowflake_at(format::now_ms()).value | (counter++ & 0xFFF)};
}

bool send_message(App& app, Snowflake channel, std::string text, std::vector<FileUpload> files) {
  if (!app.store()->me) return true;
  ReplyTarget reply;
  if (place(app).channel == channel) {
    reply = std::exchange(app.state<ReplyTarget>(), {});
    app.state<UnreadMarker>() = {};
    app.state<StickToNewest>().until = app.ctx().input().time + 1;
  }
  app.state<ScrollAnchors>().by_channel.erase(channel);

  text = replace_shortcodes(app.store(), channel, text, app.state<prefs::Chat>().skin_tone);
  const Snowflake nonce = make_nonce();
  OutgoingMessage message{.channel_id = channel,
                          .content = resolve_mentions(app.store(), channel, std::move(text)),
                          .nonce = to_string(nonce),
                          .attachments = std::move(files)};
  if (reply.message) add_reply(app, message, reply);
  if (text::trim(message.content).empty() && message.attachments.empty()) return true;
  if (!run_before_send_hooks(plugin_host(app), message)) {
    toast(app, "A Plindor plugin blocked this message.");
    if (reply.message) app.state<ReplyTarget>() = reply;
    return false;
  }

  note_emoji_uses(app, emoji::emoji_use_keys(message.content), EmojiUse::Message);
  store::apply_message_create(app.store(), shown_copy(app.store(), message, nonce));
  send_command(app.link(), commands::SendMessage{std::move(message)});
  return true;
}

void message_user(App& app, Snowflake user, std::string text) {
  if (const store::Channel* conversation = store::direct_message_with(app.store(), user)) {
    const Snowflake channel = conversation->id;
    open_view(app, {}, channel);
    if (!text.empty()) send_message(app, channel, std::move(text));
    return;
  }
  open_conversation(app, {user, std::move(text)});
}

void message_user_in_passing(App& app, Snowflake user, std::string text) {
  if (const store::Channel* conversation = store::direct_message_with(app.store(), user))
    send_message(app, conversation->id, std::move(text));
  else
    open_conversation(app, {user, std::move(text), true});
}

void conversation_opened(App& app, Snowflake channel) {
  const store::Channel* conversation = store::channel(app.store(), channel);
  const Snowflake user =
      conversation && !conversation->recipients.empty() ? conversation->recipients[0].id : Snowflake{};
  auto& waiting = app.state<FirstMessages>().waiting;
  const auto theirs = std::ranges::stable_partition(waiting, [=](const FirstMessage& one) { return one.user != user; });
  const std::vector<FirstMessage> firsts(theirs.begin(), theirs.end());
  waiting.erase(theirs.begin(), theirs.end());

  if (firsts.empty() || !firsts.back().in_passing) open_view(app, {}, channel);
  for (const FirstMessage& first : firsts) {
    if (first.text.empty()) continue;
    if (first.is_given_up)
      give_back_draft(app, channel, first.text);
    else
      send_message(app, channel, first.text);
  }
}

void conversation_refused(App& app, Snowflake user) {
  bool keeps_text = false;
  for (FirstMessage& first : app.state<FirstMessages>().waiting)
    if (first.user == user && !std::exchange(first.is_given_up, true) && !first.text.empty()) keeps_text = true;
  if (keeps_text) toast(app, "Your message wasn't sent. It will be in the message box when you open the conversation.");
}

void start_reply(App& app, Snowflake channel, Snowflake message) {
  const Message* replied = store::message(app.store(), channel, message);
  if (!replied) return;
  const Snowflake author = replied->author.id;
  const bool mention = !store::is_me(app.store(), author) && reply_mention_default(plugin_host(app), channel, author);
  app.state<ReplyTarget>() = {message, mention};
  app.state<ComposerOrders>().focus = true;
}

void start_edit(App& app, Snowflake channel, Snowflake message) {
  if (const Message* edited = store::message(app.store(), channel, message))
    app.state<MessageEdit>() = {message, edited->content, true};
}

}
