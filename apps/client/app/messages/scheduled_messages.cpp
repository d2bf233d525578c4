#include "app/messages/scheduled_messages.h"

#include <algorithm>
#include <utility>

#include "app/forms.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/toasts.h"
#include "discord/model/outgoing_message.h"
#include "discord/routes/messages.h"
#include "text/format/time_texts.h"

namespace app {
namespace {

using drafts::ScheduledText;

constexpr char FAILURE[] = "Couldn't schedule the message: {error}";

// "2025-03-07T21:15:00.000Z": it is always a whole second.
std::string utc_timestamp(int64_t unix_ms) {
  const std::string written = format::timestamp_of(unix_ms / 1000 * 1000);
  return written.substr(0, written.find('+')) + ".000Z";
}

ScheduledText* find_sent(App& app, Snowflake channel, const Opening& opening) {
  auto& scheduled = draft(app, channel).outbox.scheduled;
  const auto text = std::ranges::find(scheduled, opening, &ScheduledText::opening);
  return text == scheduled.end() ? nullptr : &*text;
}

}

bool schedule_message(App& app, Snowflake channel, const std::string& typed, int64_t send_at) {
  if (send_at <= format::now_ms()) {
    toast_error(app, "That time has already passed.");
    return false;
  }
  // Plug-ins change only what is sent at once.
  const discord::model::OutgoingMessage message{.channel_id = channel, .content = as_sent(app, channel, typed)};
  const Opening opening = draft(app, channel).outbox.scheduled.emplace_back(typed, send_at).opening;
  const auto answered = [when = format::schedule_time(send_at)](App& app, ScheduledText* text,
                                                                const ApiResult<void>& answer) {
    if (failed(app, answer, FAILURE)) return;
    if (text) text->opening.set_arrived(true);
    toast(app, i18n::translate_format("Message scheduled for {when}.", {{"when", when}}));
  };
  const auto find = [=](App& app) { return find_sent(app, channel, opening); };
  request(app, routes::schedule_message(message, utc_timestamp(send_at)),
          {for_form(app, find, answered), answer_words(opening, FAILURE)});
  return true;
}

void take_back_scheduled(App& app, Snowflake channel) {
  auto& scheduled = draft(app, channel).outbox.scheduled;
  std::erase_if(scheduled, [](const ScheduledText& text) { return text.opening.has_arrived(); });
  const auto is_waiting = [](const ScheduledText& text) { return text.opening.is_sending(); };
  const auto refused = std::ranges::find_if_not(scheduled, is_waiting);
  if (refused == scheduled.end()) return;
  const ScheduledText text = std::move(*refused);
  scheduled.erase(refused);
  give_back_draft(app, channel, {.written = {text.text}, .send_at = text.send_at});
}

}
