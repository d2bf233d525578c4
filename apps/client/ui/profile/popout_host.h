#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

namespace ui::profile {

// The one popout about a person: whose it is and where.
struct UserPopout {
  std::optional<discord::model::User> user;  // none: closed
  std::optional<discord::model::Snowflake> guild;
  toolkit::Vec2 at;
  std::optional<std::string> answered;                    // the status that is being answered
  std::optional<discord::model::Snowflake> pressed_away;  // whose popout a press closed, until it is a click
  static constexpr auto lives = app::Lives::Channel;
};

void toggle_user_popout(App&, const discord::model::User&, std::optional<discord::model::Snowflake> guild,
                        toolkit::Vec2 at);
void close_profiles(App&);  // the popout and the full one
void draw_user_popout(App&, toolkit::Context&);

// Text typed in the popout is kept in the conversation's message box, however the popout closes. A reply to a status is
// kept for the next reply to the same person.
std::string& message_to(App&, discord::model::Snowflake user);
void start_status_reply(App&, discord::model::Snowflake user, std::string status);  // in the open popout
void send_popout_message(App&);
std::optional<toolkit::Id> direct_message_field(App&);  // none: no popout is open, or its text replies to a status

}
