#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Visibility. What the user sees of the open channel: its messages, or a forum's posts. Whatever draws them says so in
// each pass, and so does whatever covers them (toolkit/covering.h). So there is no list of pages, windows and viewers.
//
// An example: Ana has just moved the mouse in her chat with Ben. The message list reports by chat_drawn that it shows
// the newest message. So Ana is looking: Ben's message counts as read (read_marks.h), and no notification appears. Then
// Ana opens the settings, which report by cover_panels that they hide the chat. Ben's next message stays unread, below
// a "NEW" line, and a notification appears.
namespace app {

using discord::model::Snowflake;

// Called by the code that draws the channel. `seen_to`: the newest message that the service has, if its lower edge is
// in sight.
void chat_drawn(App&, Snowflake channel, std::optional<Snowflake> seen_to = {});

// In the last pass.
std::optional<Snowflake> chat_in_sight(App&);
std::optional<Snowflake> chat_seen_to(App&);
bool is_view_covered(App&);  // by a window or a viewer, whatever the view is

// The open channel, if the user really looks at it: it is in sight, the window has the keyboard, and they have touched
// mouse or keys not long ago. After a lost connection (may_have_missed), they must have done so since the missed
// messages appeared.
std::optional<Snowflake> chat_looked_at(App&);
void may_have_missed(App&);

// The messages of a voice channel are in a panel beside its call.
struct CallChat {
  bool is_open = false;
};
void reveal_chat(App&);  // called before something leads to the open channel's messages or composer

}
