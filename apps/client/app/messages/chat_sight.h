#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Visibility. What the user sees of the open channel: its messages, or a forum's posts. Whoever draws them says so in
// each pass, and so does whatever covers the panels (toolkit/covering.h), so nobody keeps a list of pages, windows and
// viewers.
namespace app {

using discord::model::Snowflake;

// `seen_to`: the newest message that the service has. None while its lower edge is out of sight.
void chat_drawn(App&, Snowflake channel, std::optional<Snowflake> seen_to = {});

// As the last pass showed it.
std::optional<Snowflake> chat_in_sight(App&);
std::optional<Snowflake> chat_seen_to(App&);
bool is_view_covered(App&);  // by a window or a viewer, whatever the view is

// And the window has the keyboard, and its user is there: they have touched something not long ago, and since what they
// had missed without a line shows.
std::optional<Snowflake> chat_looked_at(App&);
void may_have_missed(App&);

// The messages of a voice channel stand in a panel beside its call.
struct CallChat {
  bool is_open = false;
};
void reveal_chat(App&);  // for what leads to the open channel's messages or to its composer

}
