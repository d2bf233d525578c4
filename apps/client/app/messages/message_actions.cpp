#include "app/messages/message_actions.h"

#include <algorithm>
#include <chrono>
#include <unordered_set>

#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/changes.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "app/messages/removal.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/requests.h"
#include "app/sending.h"
#include "app/settings/expression_settings.h"
#include "app/settings/plugins.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/model/flags.h"
#include "discord/routes/messages.h"
#include "discord/routes/reactions.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/users.h"
#include "text/emoji/emoji.h"
#include "toolkit/context.h"

namespace app {
namespace {

using discord::model::Message, discord::model::Reaction;
using std::chrono::steady_clock;

struct SuppressionAsked {
  Snowflake message;
  steady_clock::time_point at;
};

struct Greeted {
  std::unordered_set<Snowflake> channels;
};

struct Vote {
  Snowflake channel, message;
  std::vector<uint32_t> answers;
};

Vote put_vote(App& app, Vote vote, AsOf as_of) {
  vote.answers = store::set_my_votes(app.store(), vote.channel, vote.message, vote.answers, as_of);
  return vote;
}

struct OwnReaction {
  Snowflake channel, message;
  ReactionEmoji emoji;
  bool reacts = false;
};

OwnReaction put_reaction(App& app, OwnReaction own, AsOf as_of) {
  own.reacts = store::set_my_reaction(app.store(), own.channel, own.message, own.emoji, own.reacts, as_of);
  return own;
}

// The pin or the embeds of a message. MESSAGE_UPDATE reports them, too.
template <auto FIELD> struct Field {
  Snowflake channel, message;
  std::remove_cvref_t<decltype(Message().*FIELD)> value = {};
};

template <auto FIELD> Field<FIELD> put_own(App& app, Field<FIELD> own, AsOf as_of) {
  Message* message = store::edit_message(app.store(), own.channel, own.message, as_of);
  if (!message) return own;
  if (!store::is_news_of_message(app.store(), own.message, as_of)) own.value = message->*FIELD;
  std::swap(message->*FIELD, own.value);
  return own;
}

void send_deletion(App& app, Snowflake channel, Snowflake message) {
  const auto ended = [=](App& app, const ApiError* refusal) {
    if (end_deletion(app, message) && refusal) toast_failure(app, "Couldn't delete message: {e}", *refusal);
  };
  const auto answered = [=](App& app, const ApiResult<json::Value>& answer) {
    answer ? remove_message(app, channel, message) : ended(app, &answer.error());
  };
  const auto left = [=](App& app, const AccountId&, const ApiError* refusal) { ended(app, refusal); };
  const routes::Call call = routes::delete_message(channel, message);
  send(app, call, answer_key(app, {answered, left}, call), Tries::InAnyRun);
}

// The picker's 👍 ends in a variation selector, with which it would be another reaction than everybody else's.
ReactionEmoji as_others_spell_it(const Message* message, ReactionEmoji emoji) {
  const auto is_it = [&](const Reaction& reaction) { return same_emoji(reaction.emoji, emoji); };
  if (emoji.id || (message && std::ranges::any_of(message->reactions, is_it))) return emoji;
  return {.name = emoji::unicode_emoji_text(emoji.name).value_or(emoji.name)};
}

bool is_mine(const Message& message, const ReactionEmoji& emoji) {
  return std::ranges::any_of(
      message.reactions, [&](const Reaction& reaction) { return reaction.me && same_emoji(reaction.emoji, emoji); });
}

void set_reaction(App& app, Snowflake channel, Snowflake message, const ReactionEmoji& emoji, bool reacts) {
  change(app, routes::set_own_reaction(channel, message, emoji, reacts), OwnReaction{channel, message, emoji, reacts},
         put_reaction, "Couldn't update reaction: {e}");
}

}

void toggle_reaction(App& app, Snowflake channel, Snowflake id, const ReactionEmoji& picked) {
  const Message* message = store::message(app.store(), channel, id);
  if (!message) return;
  const ReactionEmoji emoji = as_others_spell_it(message, picked);
  if (is_mine(*message, emoji))
    set_reaction(app, channel, id, emoji, false);
  else
    add_reaction(app, channel, id, emoji);
}

void add_reaction(App& app, Snowflake channel, Snowflake id, const ReactionEmoji& picked) {
  const Message* message = store::message(app.store(), channel, id);
  const ReactionEmoji emoji = as_others_spell_it(message, picked);
  if (message && is_mine(*message, emoji)) return;
  const auto key = emoji.id ? std::optional(to_string(*emoji.id)) : emoji::usage_key(emoji.name);
  if (key) note_emoji_uses(app, {*key}, EmojiUse::Reaction);
  set_reaction(app, channel, id, emoji, true);
}

void vote(App& app, Snowflake channel, Snowflake id, std::vector<uint32_t> answers) {
  const Message* message = store::message(app.store(), channel, id);
  if (!message || !message->poll) return;
  change(app, routes::vote(channel, id, answers), Vote{channel, id, answers}, put_vote, "Couldn't vote: {error}");
}

void start_reply(App& app, Snowflake channel, Snowflake id) {
  const Message* replied = store::message(app.store(), channel, id);
  if (!replied) return;
  const Snowflake author = replied->author.id;
  const bool mention = !store::is_me(app.store(), author) && reply_mention_default(plugin_host(app), channel, author);
  draft(app, channel).reply = {id, mention};
  app.state<ComposerOrders>().focus = true;
}

void start_edit(App& app, Snowflake channel, Snowflake id) {
  const Message* edited = store::message(app.store(), channel, id);
  if (!edited) return;
  if (!edited->failed) return open_editor(app, channel, edited->id, edited->content);
  take_back(app, channel, edited->nonce);
  app.state<ComposerOrders>().focus = true;
}

std::optional<Snowflake> save_edit(App& app, Snowflake channel, Snowflake id) {
  const Edit* open = open_edit(app, channel, id);
  if (!open || hold_edit(app, channel, id)) return {};
  std::string text = open->text;
  const Message* message = store::message(app.store(), channel, id);
  const bool is_changed = open->is_saving() ? open->saved != text : !message || message->content != text;
  const bool has_files = message && !(message->attachments.empty() && message->sticker_items.empty());
  const bool is_blank = text::trim(text).empty() && !has_files;
  if (!is_changed || is_blank) {
    close_edit(app, channel, id);
    return is_changed && message ? std::optional(id) : std::nullopt;
  }
  if (!run_before_edit_hooks(plugin_host(app), channel, text)) {
    toast(app, "A Plindor plugin blocked this edit.");
    return {};
  }
  draft(app, channel).edits[id].text = std::move(text);
  app.state<EditorInUse>() = {};
  post_edit(app, channel, id);
  return {};
}

void delete_message(App& app, Snowflake channel, Snowflake id) {
  end_edit(app, channel, id);
  const Message* message = store::message(app.store(), channel, id);
  if (message && (message->pending || message->failed)) {
    withdraw(app, message->nonce);
    return remove_message(app, channel, id);
  }
  Message left = message ? *message : Message();
  const bool is_kept = message && run_message_delete_hooks(plugin_host(app), left);
  draft(app, channel).outbox.deletions[id] = {is_kept, left.deleted_overlay};
}

void send_deletions(App& app, toolkit::Context&) {
  if (!app.store()->me) return;
  const uint64_t session = app.state<Session>().number;
  for (auto& [channel, draft] : own_drafts(app))
    for (auto& [message, deletion] : draft.outbox.deletions)
      if (std::exchange(deletion.session, session) != session) send_deletion(app, channel, message);
}

const Deletion* own_deletion(App& app, const Message& message) {
  const auto place = own_drafts(app).find(message.channel_id);
  if (place == own_drafts(app).end() || message.deleted) return nullptr;
  const auto found = place->second.outbox.deletions.find(message.id);
  return found == place->second.outbox.deletions.end() ? nullptr : &found->second;
}

std::optional<Message> with_own_changes(App& app, const Message& message) {
  if (const Deletion* deletion = own_deletion(app, message)) {
    Message deleted = message;
    deleted.deleted = true;
    deleted.deleted_overlay = deletion->has_overlay;
    ++deleted.revision;
    return deleted;
  }
  const std::string* saved = edit_on_its_way(app, message.channel_id, message.id);
  if (!saved || *saved == message.content) return std::nullopt;
  Message edited = message;
  edited.content = *saved;
  edited.revision ^= uint32_t(toolkit::Id::of("edited", std::string_view(*saved)).value);
  return edited;
}

void pin_message(App& app, Snowflake channel, Snowflake id, bool pinned) {
  const auto refused = [=](App& app, const ApiError& error) {
    toast_failure(app, pinned ? "Couldn't pin the message: {error}" : "Couldn't unpin the message: {error}", error);
    store::read_anew(app.store(), channel);  // the answer alone may have been lost
    reload(app, routes::pins(channel));
    reload(app, routes::legacy_pins(channel));
  };
  change(app, routes::set_pinned(channel, id, pinned), Field<&Message::pinned>{channel, id, pinned}, put_own, refused);
}

bool next_click_suppresses(App& app, Snowflake message) {
  constexpr std::chrono::seconds SECOND_CLICK_WITHIN{5};
  const auto& asked = app.state<SuppressionAsked>();
  return asked.message == message && steady_clock::now() - asked.at < SECOND_CLICK_WITHIN;
}

void suppress_embeds(App& app, Snowflake channel, Snowflake id, bool at_once) {
  constexpr auto QUESTION = toolkit::Id::of("suppress_embeds");
  auto& asked = app.state<SuppressionAsked>();
  if (!at_once && !next_click_suppresses(app, id)) {
    asked = {id, steady_clock::now()};
    return toast(app, "Click ✕ again to remove all embeds from this message for everyone.", QUESTION);
  }
  close_toast(app, QUESTION);
  asked = {};
  const Message* message = store::message(app.store(), channel, id);
  const uint64_t flags = (message ? message->flags : 0) | discord::model::message_flag::EMBEDS_HIDDEN;
  change(app, routes::set_message_flags(channel, id, flags), Field<&Message::embeds>{channel, id}, put_own,
         "Couldn't edit message: {e}");
}

void copy_message_link(App& app, Snowflake channel, Snowflake id) {
  const Message* message = store::message(app.store(), channel, id);
  if (!message) return;
  app.ctx().copy_text(web_link(*message));
  toast(app, "Message link copied.");
}

void reload_channel(App& app, Snowflake channel) {
  store::clear_load_error(app.store(), channel);
  load_messages(app, channel);
}

void go_to_channel(App& app, Snowflake channel, std::optional<Snowflake> message) {
  if (!store::channel(app.store(), channel)) return open_unknown_thread(app, channel, message);
  open_view(app, store::guild_of(app.store(), channel), channel);
  if (message && place(app).channel == channel) jump_to_message(app, channel, *message);
}

void wave(App& app, Snowflake channel) {
  auto& greeted = app.state<Greeted>().channels;
  if (!greeted.insert(channel).second) return;
  request(app, routes::wave(channel), [channel](App& app, const ApiResult<void>& answer) {
    app.state<Greeted>().channels.erase(channel);
    failed(app, answer, "Couldn't wave: {e}");
  });
}

}
