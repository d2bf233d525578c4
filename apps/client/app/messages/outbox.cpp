#include "app/messages/outbox.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include <utility>

#include "app/awaited_channels.h"
#include "app/messages/chat_sight.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "app/sending.h"
#include "app/toasts.h"
#include "backend/commands/messages.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "discord/model/message_type.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/messages.h"
#include "store/channels.h"
#include "store/message_rights.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/users.h"
#include "text/format/local_time.h"

namespace app {
namespace {

using discord::model::Message, discord::model::MessageSnapshot;
namespace message_type = discord::model::message_type;

struct Withdrawn {
  std::set<std::string> nonces;
};

struct ToldUnsent {
  std::string places;
};

// In seconds, of the channels that the user has opened or written in.
struct SlowModes {
  std::map<Snowflake, uint32_t> known;
};

// One card for all, since a message that failed stays below those that follow, and an album would fill the chat.
discord::model::Attachment card_of(std::span<const drafts::FileUpload> files) {
  discord::model::Attachment card{
      .id = {1}, .filename = files.front().name, .content_type = "application/octet-stream"};
  if (files.size() > 1) card.filename += fmt::format(" + {}", files.size() - 1);
  for (const drafts::FileUpload& file : files) card.size += drafts::attached(file).size;
  return card;
}

Message shown_copy(const store::Store& store, const SentMessage& sent) {
  const OutgoingMessage& message = sent.message;
  Message copy{.id = store::copy_id(message.nonce),
               .channel_id = message.channel_id,
               .guild_id = store::guild_of(store, message.channel_id),
               .author = *store->me,
               .content = message.content,
               .nonce = message.nonce};
  copy.timestamp = format::timestamp_of(store::written_ms(copy));
  if (const auto& reference = message.message_reference) {
    const Message* other = store::message(store, reference->channel_id, reference->message_id);
    if (reference->type == discord::model::reference_type::FORWARD) {
      copy.message_reference = {reference->type, reference->message_id, reference->channel_id, reference->guild_id};
      if (other)
        copy.message_snapshots =
            store::is_forward(*other) ? other->message_snapshots : std::vector{MessageSnapshot{*other}};
    } else if (other) {
      copy.referenced_message = std::make_shared<const Message>(*other);
    }
  }
  copy.type = copy.referenced_message ? message_type::REPLY : message_type::PLAIN;
  copy.failed = sent.state == SentMessage::Failed;
  copy.pending = !copy.failed;
  if (copy.pending)
    copy.upload_count = uint32_t(message.attachments.size());
  else if (!message.attachments.empty())
    copy.attachments = {card_of(message.attachments)};
  return copy;
}

void show(App& app, const SentMessage& sent) {
  store::apply_message_create(app.store(), shown_copy(app.store(), sent));
}

void note_slow_mode(App& app, Snowflake channel) {
  app.state<SlowModes>().known.try_emplace(channel, store::slow_mode(app.store(), channel));
}

void send(App& app, SentMessage& sent) {
  sent.state = SentMessage::IsOnItsWay;
  sent.message.author = app.store()->me->id;
  if (const store::Channel* channel = store::channel(app.store(), sent.message.channel_id))
    sent.message.newest_before = channel->last_message_id.value_or(Snowflake{});
  note_slow_mode(app, sent.message.channel_id);
  await_own_message(app, sent.message.channel_id, sent.message.nonce);
  send_command(app.link(), commands::SendMessage{sent.message});
}

void send_edit(App& app, Snowflake channel, Snowflake message, Edit& edit, const std::string& text) {
  edit.saved = text;
  ++edit.unanswered;
  const auto first = first_step(app, routes::edit_message(channel, message, text));
  send_command(app.link(), commands::EditMessage{channel, message, text, first});
}

SentMessage* find_sent(Draft& draft, std::string_view nonce) {
  const auto sent =
      std::ranges::find_if(draft.outbox.sent, [=](const SentMessage& one) { return one.message.nonce == nonce; });
  return sent == draft.outbox.sent.end() ? nullptr : &*sent;
}

// A message that wasn't sent can't be edited any more, so it takes over the new text.
void take_in_edit(App& app, Draft& draft, OutgoingMessage& message) {
  const Snowflake copy = store::copy_id(message.nonce);
  const auto edit = draft.edits.extract(copy);
  if (!edit || text::trim(edit.mapped().text).empty()) return;
  message.content = edit.mapped().text;
  if (auto& editor = app.state<EditorInUse>(); editor.message == copy) editor = {};
}

}

void post(App& app, OutgoingMessage message, std::string once_arrived) {
  const Snowflake channel = message.channel_id = own_id(app, message.channel_id);
  auto& sent = draft(app, channel).outbox.sent.emplace_back(std::move(message));
  sent.once_arrived = std::move(once_arrived);
  show(app, sent);
  if (awaited_channel(app, channel))
    sent.state = SentMessage::Waits;
  else
    send(app, sent);
}

void post_edit(App& app, Snowflake channel, Snowflake id) {
  Edit& edit = draft(app, channel).edits.at(id);
  const Message* message = store::message(app.store(), channel, id);
  if (SentMessage* sent = message ? find_sent(draft(app, channel), message->nonce) : nullptr) {
    sent->message.content = std::move(edit.text);
    sent->is_corrected = true;
    end_edit(app, channel, id);
    show(app, *sent);
    return send_command(app.link(), commands::CorrectMessage{sent->message.nonce, sent->message.content});
  }
  edit.is_open = false;
  send_edit(app, channel, id, edit, edit.text);
}

void message_arrived(App& app, Snowflake channel, std::string_view nonce, const Message& message) {
  if (nonce.empty()) return;
  const bool is_known = message.id.value;  // else the answer couldn't be read, and the list shows it later
  if (is_known && app.state<Withdrawn>().nonces.erase(std::string(nonce)))
    request(app, routes::delete_message(channel, message.id), "Couldn't delete message: {e}");
  if (is_known) take_over_edit(app, store::copy_id(nonce), message.id);
  for_each_draft(app, [&](Snowflake place, Draft& there) {
    const SentMessage* sent = find_sent(there, nonce);
    if (!sent) return;
    send_command(app.link(), commands::MessageArrived{std::string(nonce)});
    if (!sent->once_arrived.empty()) toast(app, sent->once_arrived);
    const std::string text = sent->message.content;
    const bool is_too_late = is_known && sent->is_corrected && text::trim(text) != text::trim(message.content);
    there.outbox.sent.erase(there.outbox.sent.begin() + (sent - there.outbox.sent.data()));
    for (SentMessage& other : there.outbox.sent)  // it isn't one of these, even if the words are the same
      other.message.newest_before = std::max(other.message.newest_before, message.id);
    if (!is_too_late) return;
    const auto [edit, is_new] = there.edits.try_emplace(message.id, text, message.content);
    if (&there != &draft(app, place)) return;  // it waits for its account
    edit->second.is_open &= !is_new;           // its user may be correcting it once more
    send_edit(app, place, message.id, edit->second, text);
  });
}

void find_arrived(App& app, Snowflake channel) {
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!history) return;
  const std::vector<SentMessage>& sent = draft(app, channel).outbox.sent;
  std::vector<Message> own;
  for (const Message& message : history->messages)
    if (!message.pending && !message.failed && store::is_me(app.store(), message.author.id) &&
        !(message.nonce.empty() && sent.empty()))
      own.push_back(message);
  for (Message& message : own) {
    const auto found =
        std::ranges::find_if(sent, [&](const SentMessage& one) { return is_copy(message, one.message); });
    if (found != sent.end()) message.nonce = found->message.nonce;
    message_arrived(app, channel, message.nonce, message);
    store::apply_message_sent(app.store(), channel, message.nonce, message);
  }
}

bool message_refused(App& app, std::string_view nonce) {
  bool is_known = false;
  for_each_draft(app, [&](Snowflake, Draft& draft) {
    SentMessage* sent = find_sent(draft, nonce);
    if (!sent) return;
    is_known = true;
    sent->state = SentMessage::Failed;
    take_in_edit(app, draft, sent->message);
  });
  return is_known;
}

void withdraw(App& app, std::string_view nonce) {
  for_each_draft(app, [=](Snowflake, Draft& draft) {
    std::erase_if(draft.outbox.sent, [=](const SentMessage& sent) { return sent.message.nonce == nonce; });
  });
  app.state<Withdrawn>().nonces.emplace(nonce);
  send_command(app.link(), commands::WithdrawMessage{std::string(nonce)});
}

void take_back(App& app, Snowflake channel, std::string nonce) {
  SentMessage* sent = find_sent(draft(app, channel), nonce);
  if (!sent) return;
  take_in_edit(app, draft(app, channel), sent->message);
  drafts::HeldMessage written{.written = {std::move(sent->message.content)},
                              .files = std::move(sent->message.attachments)};
  if (const auto& answered = sent->message.message_reference)
    written.reply = {answered->message_id, !sent->message.allowed_mentions};
  withdraw(app, nonce);
  store::remove_message(app.store(), channel, store::copy_id(nonce), store::AsOf::mine());
  give_back_draft(app, channel, std::move(written));
}

void post_waiting(App& app, Snowflake channel) {
  show_sent(app, channel);
  for (SentMessage& sent : draft(app, channel).outbox.sent)
    if (sent.state == SentMessage::Waits) send(app, sent);
}

void show_sent(App& app, Snowflake channel) {
  if (!app.store()->me) return;
  for (const SentMessage& sent : draft(app, channel).outbox.sent) show(app, sent);
}

void follow_slow_mode(App& app, toolkit::Context&) {
  if (const auto open = place(app).channel) note_slow_mode(app, *open);
  for (auto& [channel, seconds] : app.state<SlowModes>().known) {
    const uint32_t now = store::slow_mode(app.store(), channel);
    if (std::exchange(seconds, now) != now) send_command(app.link(), commands::SlowModeChanged{channel});
  }
}

void tell_unsent(App& app, toolkit::Context&) {
  constexpr toolkit::Id NOTICE = toolkit::Id::of("unsent");
  const auto is_unseen = [](const SentMessage& sent) { return sent.state == SentMessage::Failed && !sent.is_seen; };
  std::string places;
  for (auto& [id, draft] : own_drafts(app)) {
    if (chat_in_sight(app) == id)
      for (SentMessage& sent : draft.outbox.sent) sent.is_seen = sent.state == SentMessage::Failed;
    const bool is_there = store::channel(app.store(), id);
    // Until the account is loaded, even a conversation that exists is unknown.
    const bool is_person = app.store()->me && draft.place.type == discord::model::ChannelType::Dm;
    if (const auto* made = is_there ? nullptr : store::direct_message_with(app.store(), id))
      return conversation_opened(app, made->id);
    const bool is_any = std::ranges::any_of(draft.outbox.sent, is_unseen) ||
                        std::ranges::any_of(draft.edits | std::views::values, &Edit::is_cut_off);
    if (!is_any || !(is_there || is_person)) continue;
    if (is_there) load_messages(app, id);  // it may have arrived after all
    const store::HistoryState* history = store::history(app.store(), id);
    if (is_there && !history->is_live() && history->load_error.empty()) return;
    if (!places.empty()) places += ", ";
    places += draft.place.name;
  }
  if (std::exchange(app.state<ToldUnsent>().places, places) == places) return;
  if (places.empty()) return close_toast(app, NOTICE);
  const auto text = i18n::translate_format("Your messages to {places} weren't sent.", {{"places", places}});
  toast_with_words(app, text, "", NOTICE);
}

bool is_sending(App& app) {
  bool is_any = false;
  for_each_draft(app, [&](Snowflake, const Draft& draft) { is_any |= is_sending(draft); });
  return is_any;
}

bool is_sending(const Draft& draft) {
  return std::ranges::any_of(drafts::texts_in(draft), &drafts::UnsentText::is_on_its_way);
}

}
