#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

namespace ui::profile {

// The one popout about a person: whose it is and where it stands.
struct UserPopout {
  std::optional<discord::model::User> user;  // none: closed
  std::optional<discord::model::Snowflake> guild;
  toolkit::Vec2 at;
  std::optional<std::string> answered;                    // the status to which one writes
  std::optional<discord::model::Snowflake> pressed_away;  // whose it was, until that press has become a click
  static constexpr auto lives = app::Lives::Channel;
};

void toggle_user_popout(App&, const discord::model::User&, std::optional<discord::model::Snowflake> guild,
                        toolkit::Vec2 at);
void close_profiles(App&);  // the popout and the full one
void draw_user_popout(App&, toolkit::Context&);

// What is typed in the popout waits in the conversation's message box, whatever closes it; what answers a status, for
// the next answer there.
std::string& message_to(App&, discord::model::Snowflake user);
void start_status_reply(App&, discord::model::Snowflake user, std::string status);  // in the open popout
void send_popout_message(App&);
std::optional<toolkit::Id> direct_message_field(App&);  // none: no popout is open, or its text answers a status

}
