#include "ui/compose_tools/scheduled_send.h"

#include <algorithm>
#include <utility>

#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "discord/model/outgoing_message.h"
#include "discord/routes/messages.h"
#include "text/format/time_texts.h"
#include "ui/compose_tools/notice_bar.h"

namespace ui::compose_tools {
namespace {

using drafts::ScheduledText;

// "2025-03-07T21:15:00.000Z": it is always a whole second.
std::string utc_timestamp(int64_t unix_ms) {
  const std::string written = format::timestamp_of(unix_ms / 1000 * 1000);
  return written.substr(0, written.find('+')) + ".000Z";
}

// The text comes back with its time, or the next Enter would send at once what was meant for later.
void give_back(App& app, Snowflake channel, const ScheduledText& refused) {
  if (auto& send_at = app::draft(app, channel).send_at; !send_at) send_at = refused.send_at;
  app::give_back_draft(app, channel, refused.text);
}

// Those whose answer nobody hears any more: the account was left or loaded anew, or the program ended.
void give_back_unanswered(App& app, Snowflake channel) {
  const uint64_t session = app.state<app::Session>().number;
  auto& scheduled = app::draft(app, channel).scheduled;
  const auto lost = std::ranges::find_if(scheduled, [&](const ScheduledText& text) { return text.session != session; });
  if (lost == scheduled.end()) return;
  const ScheduledText text = std::move(*lost);
  scheduled.erase(lost);
  give_back(app, channel, text);
}

}

void draw_scheduled_bar(App& app, Ui& ui, Snowflake channel) {
  give_back_unanswered(app, channel);
  auto& send_at = app::draft(app, channel).send_at;
  if (!send_at) return;
  const std::string text =
      i18n::translate_format("Scheduling message for {when}", {{"when", format::schedule_time(send_at)}});
  if (draw_notice_bar(ui, text, "Cancel scheduling")) send_at = 0;
}

void schedule(App& app, Snowflake channel, const std::string& typed) {
  auto& draft = app::draft(app, channel);
  const ScheduledText later{typed, std::exchange(draft.send_at, 0), app.state<app::Session>().number};
  if (later.send_at <= format::now_ms()) {
    give_back(app, channel, later);
    return app::toast_error(app, "That time has already passed.");
  }
  // Plug-ins change only what is sent at once.
  const discord::model::OutgoingMessage message{.channel_id = channel, .content = app::as_sent(app, channel, typed)};
  draft.scheduled.push_back(later);
  app::request(app, routes::schedule_message(message, utc_timestamp(later.send_at)),
               [=, when = format::schedule_time(later.send_at)](App& app, const ApiResult<void>& answer) {
                 auto& waiting = app::draft(app, channel).scheduled;
                 if (const auto place = std::ranges::find(waiting, later); place != waiting.end()) waiting.erase(place);
                 if (app::failed(app, answer, "Couldn't schedule the message: {error}"))
                   return give_back(app, channel, later);
                 app::toast(app, i18n::translate_format("Message scheduled for {when}.", {{"when", when}}));
               });
}

}
