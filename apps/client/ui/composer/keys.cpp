/*
 * Carries out what the keys of the message box ask for. Sending moves the draft's content into the
 * outbox of its channel and leaves the dispatch to a later step, so that a paste still on its way
 * can arrive. What has to outlast a frame, such as the last typing notice or the length of a
 * refused text, is kept in the app's state: `refuse_too_long` only fills it in, and the dialog
 * appears when `draw_too_long_notice` next runs.
 */
#include "ui/composer/keys.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <ranges>

#include "app/awaited_channels.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/settings/plugins.h"
#include "backend/commands/messages.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "store/message_rights.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/text_gaps.h"
#include "ui/composer/uploads.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::composer {
namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

constexpr auto BETWEEN_TYPING_NOTICES = 8s;

// `at` has a meaning only together with a channel. Without one, the next notice goes out at once.
struct LastTyping {
  std::optional<Snowflake> channel;
  steady_clock::time_point at;
};

struct TooLong {
  size_t length = 0, limit = 0;  // limit 0: no message was too long
};

}

bool refuse_too_long(App& app, std::string_view text) {
  // The length counts UTF-16 units, so a character beyond U+FFFF counts as two, and white space at
  // the ends is free. A text of exactly the limit passes.
  const size_t length = app::utf16_length(text::trim(text)), limit = app::length_limit(app);
  if (length > limit) app.state<TooLong>() = {length, limit};
  return length > limit;
}

void send(App& app, Snowflake channel) {
  drafts::Draft& draft = app::draft(app, channel);
  // Has to come before anything is taken from the draft, so that a refused text stays in the box
  // to be shortened.
  if (refuse_too_long(app, draft.text)) return;
  const Id box = app::message_box(app, channel);
  // Read here because `send_at` is set back to 0 below, while the message is built.
  const bool is_scheduled = draft.send_at;  // then files and reply wait for the next message that is sent
  const bool has_files = !is_scheduled && !draft.files.empty();
  // A box that still waits for its paste may look empty and yet have something to send, so it
  // isn't turned away.
  if (text::trim(draft.text).empty() && !has_files && !toolkit::waiting_fields(app.ctx()).contains(box)) return;
  // Forgets the last notice, so that the first key of the next message is announced at once, not
  // after the rest of the 8 seconds.
  app.state<LastTyping>() = {};
  // Taking the values empties the draft at the same time: the next message starts without this
  // one's text or time.
  drafts::HeldMessage message{.written = toolkit::take_text(app.ctx(), box, draft.text),
                              .send_at = std::exchange(draft.send_at, 0)};
  if (!is_scheduled) {
    message.files = take_uploads(app, channel);
    message.reply = std::exchange(draft.reply, {});
  }
  // The message is queued at once, in case its paste fails in this frame. It is sent after the messages are drawn.
  draft.outbox.held.push_back(std::move(message));
  // The step captures nothing, so it doesn't depend on the `draft` reference still being valid
  // when it runs.
  app.later([](App& app) { app::send_held_messages(app, app.ctx()); });
}

void draw_too_long_notice(App& app, Context& ctx) {
  auto& notice = app.state<TooLong>();
  if (notice.limit == 0) return;
  const modal::Dialog dialog{.id = "message_too_long",
                             .title = "Your message is too long.",
                             .width = 398,
                             .foot = modal::Foot::Halves,
                             .cancel = "Okay",
                             .enter_confirms = true};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    label(ui,
          i18n::translate_format("Please make your message of {len} characters shorter. We’ve set the limit at {limit} "
                                 "characters to be courteous to others.",
                                 {{"len", notice.length}, {"limit", notice.limit}}),
          fonts::plain(16), palette::current().header_secondary);
  });
  // Any answer sets the limit back to 0, which keeps the dialog closed until another text is
  // refused.
  if (answer != modal::Open) notice = {};
}

void tell_typing(App& app, Snowflake channel) {
  if (app::awaited_channel(app, channel)) return;
  auto& last = app.state<LastTyping>();
  const auto now = steady_clock::now();
  // Only one channel is remembered, so a change of channel gives notice at once, also on the way
  // back within 8 seconds.
  if (last.channel == channel && now - last.at < BETWEEN_TYPING_NOTICES) return;
  // Noted before the plugins are asked, so a notice they refuse also starts the wait, and they
  // aren't asked again at each key.
  last = {channel, now};
  if (allow_typing(app::plugin_host(app), channel)) send_command(app.link(), commands::SendTyping{channel});
}

void press_escape(App& app, Snowflake channel) {
  const auto& marker = app.state<app::UnreadMarker>();
  // One press does one thing: while there is a reply, it only ends that, and it takes another
  // press to mark the channel as read.
  if (auto& reply = app::draft(app, channel).reply; reply.message)
    reply = {};
  else if (marker.shown || marker.read_to)
    app.later([channel](App& app) { app::mark_channel_read(app, channel); });
}

void edit_last_message(App& app, Snowflake channel) {
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!history) return;
  const auto newest_first = history->messages | std::views::reverse;
  // A message that is still being sent counts, too: a user who corrects a slip at once doesn't mean the message before
  // it.
  const auto mine = std::ranges::find_if(newest_first, [&](const Message& m) {
    // Failed messages and those with a deletion of the user's own are passed over, so the search
    // goes on to the next older one that can be edited. If there is none, nothing happens.
    return store::can_edit(app.store(), m) && !m.failed && !app::own_deletion(app, m);
  });
  if (mine != newest_first.end()) app::start_edit(app, channel, mine->id);
}

}
