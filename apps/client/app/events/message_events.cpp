#include "app/events/message_events.h"

#include <span>

#include "app/account/session.h"
#include "app/changes.h"
#include "app/desktop/leaving.h"
#include "app/dispatches/messages.h"
#include "app/lost_places.h"
#include "app/member_requests.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/outbox.h"
#include "app/messages/removal.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "discord/model/error_code.h"
#include "local/message_cache.h"
#include "store/channels.h"
#include "store/messages.h"

namespace app {
namespace {

using discord::model::Snowflake;

// Not while the next page is on its way, which writes it then, nor while messages are missing: a gap wouldn't show.
void keep_for_next_time(App& app, Snowflake channel) {
  const auto& session = app.state<Session>();
  const store::HistoryState* history = store::history(app.store(), channel);
  if (session.demo || !session.account || !history || history->loading()) return;
  if (!history->is_live() || history->place_end.value) return;
  message_cache::save(*session.account, channel, history->messages, store::local_midnight_snowflake());
}

// The gateway may be slower than the answer, and a user who edits the message again must find its new text.
void show_edited(App& app, std::string_view answer) {
  json::Reader message = json::lenient(answer);
  const store::Message* known =
      store::message(app.store(), message.get<Snowflake>("channel_id"), message.get<Snowflake>("id"));
  if (known && known->edited_timestamp < message.get<std::string>("edited_timestamp")) message_updated(app, message);
}

}

void messages_loaded(App& app, events::MessagesLoaded&& event) {
  if (!event.messages) {
    // Deleted while the session was lost.
    const auto code = event.messages.error().code;
    if (code == discord::model::error_code::UNKNOWN_CHANNEL)
      return remove_channel(app, event.channel, store::AsOf::now());
    log::warn("talverno::app", "messages of {}: {}", event.channel.value, event.messages.error().text);
    return history_failed(app, event.channel, event.question, event.messages.error().text);
  }
  request_people_in(app, event.channel, *event.messages);
  check_jump(app, event.channel, event.question, *event.messages);
  replace_beneath_changes(app, [&] {
    store::apply_message_page(app.store(), event.channel, event.question, std::move(*event.messages), event.unreadable);
  });
  find_arrived(app, event.channel);
  rescue_edits(app, event.channel);
  history_arrived(app, event.channel);
  keep_for_next_time(app, event.channel);
}

void gateway_caught_up(App& app, const events::GatewayCaughtUp& event) {
  store::gateway_caught_up(app.store(), event.channel, event.question);
}

void message_sent(App& app, events::MessageSent&& event) {
  message_arrived(app, event.channel, event.nonce, event.message);
  store::apply_message_sent(app.store(), event.channel, event.nonce, std::move(event.message));
}

void send_failed(App& app, const events::SendFailed& event) {
  log::warn("talverno::app", "send: message to {} failed: {}", event.channel.value, event.error);
  if (!message_refused(app, event.nonce)) return;  // the user has deleted it, or a page has shown that it arrived
  show_sent(app, event.channel);
  if (event.error.empty()) return;
  toast_refused_words(app, event.channel, "Message failed to send: {error}", {event.error});
  stay_after_failure(app);
}

void edit_done(App& app, const events::EditDone& event) {
  if (!event.error) {
    edit_saved(app, event.message);
    return show_edited(app, event.answer);
  }
  const Snowflake channel = edit_refused(app, event.message).value_or(Snowflake{});
  toast_refused_words(app, channel, "Couldn't edit message: {e}", {*event.error});
  stay_after_failure(app);
}

}
