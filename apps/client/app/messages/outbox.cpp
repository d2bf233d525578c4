#include "app/messages/outbox.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "app/awaited_channels.h"
#include "app/keyboard.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/messages.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "discord/model/message_type.h"
#include "discord/routes/messages.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "text/format/local_time.h"

namespace app {
namespace {

using discord::model::Message;
namespace message_type = discord::model::message_type;

struct Withdrawn {
  std::set<std::string> nonces;
};

struct Unshown {
  std::map<std::string, bool, std::less<>> are_on_their_way;  // by nonce; false: refused
};

struct ArrivalToasts {
  std::map<std::string, std::string, std::less<>> texts;  // by nonce
};

// In the channels where the user has been or written, in seconds.
struct SlowModes {
  std::map<Snowflake, uint32_t> known;
};

Message shown_copy(const store::Store& store, const OutgoingMessage& message) {
  Message copy{.id = store::copy_id(message.nonce),
               .channel_id = message.channel_id,
               .guild_id = store::guild_of(store, message.channel_id),
               .author = *store->me,
               .content = message.content,
               .nonce = message.nonce};
  copy.timestamp = format::timestamp_of(store::written_ms(copy));
  if (message.message_reference) {
    if (const Message* replied = store::message(store, message.channel_id, message.message_reference->message_id))
      copy.referenced_message = std::make_shared<const Message>(*replied);
  }
  copy.type = copy.referenced_message ? message_type::REPLY : message_type::PLAIN;
  copy.upload_count = uint32_t(message.attachments.size());
  copy.pending = true;
  return copy;
}

void show(App& app, const SentMessage& sent) {
  store::apply_message_create(app.store(), shown_copy(app.store(), sent.message));
  if (sent.state == SentMessage::Failed)
    store::mark_send_failed(app.store(), sent.message.channel_id, sent.message.nonce);
}

void note_slow_mode(App& app, Snowflake channel) {
  app.state<SlowModes>().known.try_emplace(channel, store::slow_mode(app.store(), channel));
}

void send(App& app, OutgoingMessage message) {
  note_slow_mode(app, message.channel_id);
  send_command(app.link(), commands::SendMessage{std::move(message)});
}

void send(App& app, SentMessage& sent) {
  sent.state = SentMessage::IsOnItsWay;
  send(app, sent.message);
}

void forget_sent(App& app, std::string_view nonce) {
  if (nonce.empty()) return;
  for_each_draft(app, [=](Snowflake, Draft& draft) {
    std::erase_if(draft.sent, [=](const SentMessage& sent) { return sent.message.nonce == nonce; });
  });
}

// What wasn't sent can't be edited any more, so it has the new text from now on.
void take_in_edit(App& app, Snowflake channel, Draft& draft, OutgoingMessage& message) {
  const Snowflake copy = store::copy_id(message.nonce);
  const auto edit = draft.edits.extract(copy);
  if (!edit || text::trim(edit.mapped().text).empty()) return;
  message.content = edit.mapped().text;
  if (Message* shown = store::edit_message(app.store(), channel, copy, store::AsOf::mine()))
    shown->content = message.content;
  if (auto& editor = app.state<EditorInUse>(); editor.message == copy) {
    editor = {};
    hold_keys(app);
  }
}

}

void post(App& app, OutgoingMessage message) {
  const Snowflake channel = message.channel_id = own_id(app, message.channel_id);
  auto& sent = draft(app, channel).sent.emplace_back(std::move(message));
  show(app, sent);
  if (awaited_channel(app, channel))
    sent.state = SentMessage::Waits;
  else
    send(app, sent);
}

void post_unshown(App& app, OutgoingMessage message) {
  app.state<Unshown>().are_on_their_way[message.nonce] = true;
  send(app, std::move(message));
}

void toast_once_arrived(App& app, std::string nonce, std::string text) {
  app.state<ArrivalToasts>().texts.emplace(std::move(nonce), std::move(text));
}

void post_again(App& app, OutgoingMessage message) {
  auto& unshown = app.state<Unshown>().are_on_their_way;
  if (unshown.contains(message.nonce)) return post_unshown(app, std::move(message));
  auto& all = draft(app, message.channel_id).sent;
  const auto sent =
      std::ranges::find_if(all, [&](const SentMessage& each) { return each.message.nonce == message.nonce; });
  if (sent == all.end()) return;  // the user has deleted it
  sent->message = std::move(message);
  send(app, *sent);
}

void post_edit(App& app, Snowflake channel, Snowflake id) {
  Edit& edit = draft(app, channel).edits.at(id);
  edit.is_open = false;
  edit.saved = edit.text;
  if (const Message* message = store::message(app.store(), channel, id); message && message->pending) return;
  ++edit.unanswered;
  send_command(app.link(), commands::EditMessage{channel, id, edit.text});
}

void message_arrived(App& app, Snowflake channel, std::string_view nonce, Snowflake message) {
  if (message.value && app.state<Withdrawn>().nonces.erase(std::string(nonce)))
    request(app, routes::delete_message(channel, message), "Couldn't delete message: {e}");
  app.state<Unshown>().are_on_their_way.erase(std::string(nonce));
  if (const auto told = app.state<ArrivalToasts>().texts.extract(std::string(nonce))) toast(app, told.mapped());
  forget_sent(app, nonce);
  const Snowflake copy = store::copy_id(nonce);
  const bool is_known = message.value;  // else the answer couldn't be read, and the list tells it later
  if (copy.value && is_known && take_over_edit(app, copy, message)) post_edit(app, channel, message);
}

bool message_refused(App& app, std::string_view nonce) {
  auto& unshown = app.state<Unshown>().are_on_their_way;
  const auto known = unshown.find(nonce);
  bool is_known = known != unshown.end() && std::exchange(known->second, false);
  for_each_draft(app, [&](Snowflake channel, Draft& draft) {
    for (SentMessage& sent : draft.sent) {
      if (sent.message.nonce != nonce) continue;
      sent.state = SentMessage::Failed;
      take_in_edit(app, channel, draft, sent.message);
      is_known = true;
    }
  });
  return is_known;
}

void withdraw(App& app, std::string_view nonce) {
  forget_sent(app, nonce);
  app.state<Withdrawn>().nonces.emplace(nonce);
  send_command(app.link(), commands::WithdrawMessage{std::string(nonce)});
}

bool is_withdrawn(App& app, std::string_view nonce) {
  return app.state<Withdrawn>().nonces.contains(std::string(nonce));
}

void post_waiting(App& app, Snowflake channel) {
  show_sent(app, channel);
  for (SentMessage& sent : draft(app, channel).sent)
    if (sent.state == SentMessage::Waits) send(app, sent);
}

void show_sent(App& app, Snowflake channel) {
  if (!app.store()->me) return;
  const store::HistoryState* history = store::history(app.store(), channel);
  for (const SentMessage& sent : draft(app, channel).sent) {
    const auto is_it = [&](const Message& message) { return message.nonce == sent.message.nonce; };
    if (!history || std::ranges::none_of(history->messages, is_it)) show(app, sent);
    history = store::history(app.store(), channel);
  }
}

void follow_slow_mode(App& app, toolkit::Context&) {
  if (const auto open = place(app).channel) note_slow_mode(app, *open);
  for (auto& [channel, seconds] : app.state<SlowModes>().known) {
    const uint32_t now = store::slow_mode(app.store(), channel);
    if (std::exchange(seconds, now) != now) send_command(app.link(), commands::SlowModeChanged{channel});
  }
}

bool is_sending(App& app) {
  bool is_any = std::ranges::any_of(app.state<Unshown>().are_on_their_way, &std::pair<const std::string, bool>::second);
  for_each_draft(app, [&](Snowflake, const Draft& draft) { is_any |= is_sending(draft); });
  return is_any;
}

bool is_sending(const Draft& draft) {
  return std::ranges::any_of(drafts::texts_in(draft), &drafts::UnsentText::is_on_its_way);
}

}
