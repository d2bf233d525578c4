/*
 * Hands a draft's text to the service for later delivery and keeps a copy in the draft's
 * `scheduled` list until the answer is known. `schedule` takes the time from the draft, adds the
 * copy and starts the request, whose answer finds that copy again by its `opening`. Drawing the
 * bar also tidies the list: arrived entries are dropped, and a refused one goes back into the
 * message box.
 */
#include "ui/compose_tools/scheduled_send.h"

#include <algorithm>
#include <utility>

#include "app/forms.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/toasts.h"
#include "discord/model/outgoing_message.h"
#include "discord/routes/messages.h"
#include "text/format/time_texts.h"
#include "ui/compose_tools/notice_bar.h"

namespace ui::compose_tools {
namespace {

using drafts::ScheduledText;

constexpr char FAILURE[] = "Couldn't schedule the message: {error}";

// "2025-03-07T21:15:00.000Z": it is always a whole second.
std::string utc_timestamp(int64_t unix_ms) {
  // The integer division drops the milliseconds, so 21:15:00.999 becomes 21:15:00. The offset from
  // '+' on is then cut off to make room for ".000Z".
  const std::string written = format::timestamp_of(unix_ms / 1000 * 1000);
  return written.substr(0, written.find('+')) + ".000Z";
}

// Looks the entry up afresh, because the list may change between request and answer. The pointer
// leads into the list, so don't keep it across a change there; null means that the entry is gone.
ScheduledText* find_sent(App& app, Snowflake channel, const Opening& opening) {
  auto& scheduled = app::draft(app, channel).scheduled;
  const auto text = std::ranges::find(scheduled, opening, &ScheduledText::opening);
  return text == scheduled.end() ? nullptr : &*text;
}

// The text comes back with its time, or the next Enter would send at once what was meant for later.
void give_back(App& app, Snowflake channel, const ScheduledText& refused) {
  // A time that the user has chosen in the meantime wins over the refused one.
  if (auto& send_at = app::draft(app, channel).send_at; !send_at) send_at = refused.send_at;
  app::give_back_draft(app, channel, refused.text);
}

// Those that were refused, or whose answer was lost with the program's end.
void give_back_refused(App& app, Snowflake channel) {
  auto& scheduled = app::draft(app, channel).scheduled;
  // Arrived entries must go first: the search below takes whatever isn't sending for a refused
  // one.
  std::erase_if(scheduled, [](const ScheduledText& text) { return text.opening.has_arrived(); });
  const auto is_waiting = [](const ScheduledText& text) { return text.opening.is_sending(); };
  const auto refused = std::ranges::find_if_not(scheduled, is_waiting);
  if (refused == scheduled.end()) return;
  // Moved out before the erase, which would destroy it. One text is given back per call, and later
  // frames bring the others.
  const ScheduledText text = std::move(*refused);
  scheduled.erase(refused);
  give_back(app, channel, text);
}

}

void draw_scheduled_bar(App& app, Ui& ui, Snowflake channel) {
  // This comes before the time is read, since giving a text back may set it.
  give_back_refused(app, channel);
  auto& send_at = app::draft(app, channel).send_at;
  if (!send_at) return;
  const std::string text =
      i18n::translate_format("Scheduling message for {when}", {{"when", format::schedule_time(send_at)}});
  if (draw_notice_bar(ui, text, "Cancel scheduling")) send_at = 0;
}

void schedule(App& app, Snowflake channel, const std::string& typed) {
  auto& draft = app::draft(app, channel);
  // The exchange leaves 0, which means "no time", so the next message isn't scheduled as well.
  const ScheduledText later{typed, std::exchange(draft.send_at, 0)};
  if (later.send_at <= format::now_ms()) {
    give_back(app, channel, later);
    return app::toast_error(app, "That time has already passed.");
  }
  // Plug-ins change only what is sent at once.
  const discord::model::OutgoingMessage message{.channel_id = channel, .content = app::as_sent(app, channel, typed)};
  // The entry must be in the list before the request starts, or `find` would have nothing to
  // return.
  draft.scheduled.push_back(later);
  // `when` is formatted now and captured, so the toast doesn't depend on the entry, which may be
  // gone by then.
  const auto answered = [when = format::schedule_time(later.send_at)](App& app, ScheduledText* text,
                                                                      const ApiResult<void>& answer) {
    if (app::failed(app, answer, FAILURE)) return;
    // Without this mark the entry would count as refused once it stops sending, and its text would
    // come back.
    if (text) text->opening.set_arrived(true);
    app::toast(app, i18n::translate_format("Message scheduled for {when}.", {{"when", when}}));
  };
  const auto find = [channel, opening = later.opening](App& app) { return find_sent(app, channel, opening); };
  app::request(app, routes::schedule_message(message, utc_timestamp(later.send_at)),
               {app::for_form(app, find, answered), app::answer_words(later.opening, FAILURE)});
}

}
