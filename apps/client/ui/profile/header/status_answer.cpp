/*
 * Answers somebody's status by direct message, with a quote of the status in front. Replies and
 * reactions are sent in passing with a short confirmation, while quote_status_in_dm opens the
 * conversation and leaves the quote in its draft. quote_status builds the quote for all three.
 */
#include "ui/profile/header/status_answer.h"

#include <fmt/format.h>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/outgoing_emoji.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "store/channels.h"
#include "store/names.h"
#include "ui/expression/emoji_popout.h"
#include "ui/profile/full_profile_host.h"

namespace ui::profile {
namespace {

std::string quote_status(const char* verb, std::string_view name, std::string_view status) {
  constexpr size_t LONGEST = 1000;  // bytes: twice what the service takes. Nothing is quoted in part
  std::string quote = fmt::format("> -# *{} to {}'s status*\n", verb, name);
  // An empty or overlong status leaves just the heading line. Both lines end in a line break, so
  // text appended by the callers stands outside the quote.
  if (!status.empty() && status.size() <= LONGEST) quote += fmt::format("> {}\n", status);
  return quote;
}

}

void reply_to_status(App& app, const discord::model::User& user, std::string_view status, std::string_view text) {
  app::message_user_in_passing(app, user.id, quote_status("Replied", display_name(user), status).append(text),
                               std::string(i18n::translate("Reply sent.")));
}

void react_to_status(App& app, discord::model::Snowflake user, std::string status, toolkit::Vec2 at) {
  // The emoji is picked later, so the callback owns the status text and looks up the name only
  // when it runs.
  const auto send = [user, status = std::move(status)](App& app, const expression::ReactionEmoji& emoji) {
    app::message_user_in_passing(app, user,
                                 quote_status("Reacted", store::user_display_name(app.store(), user), status) +
                                     app::emoji_text(emoji),
                                 std::string(i18n::translate("Reaction sent.")));
  };
  expression::ask_for_emoji(app, {.at = at, .for_reaction = true, .picked = send});
}

void quote_status_in_dm(App& app, discord::model::Snowflake user, std::string_view status) {
  close_full_profile(app);
  const discord::model::Channel* conversation = store::direct_message_with(app.store(), user);
  // The draft is stored under the conversation's id, so without a known conversation message_user
  // takes over.
  if (!conversation) return app::message_user(app, user);
  const std::string name(store::user_display_name(app.store(), user));
  app::open_view(app, {}, conversation->id);
  // Inserted at the front, so words already typed stay behind the quote.
  app::draft(app, conversation->id).text.insert(0, quote_status("Replied", name, status));
  // Puts the cursor at the end, ready to type after the quote.
  app.state<app::ComposerOrders>() = {.focus = true, .at_end = true};
}

}
