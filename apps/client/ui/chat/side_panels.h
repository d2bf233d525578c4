#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// Which panels the user wants beside a channel, for each kind of channel.
struct SidePanels {
  bool members = true;        // of a server
  bool group_members = true;  // of a group conversation
  bool profile = true;        // of the other person in direct messages
  bool has_room = true;       // whether a list of members fits beside the chat in this frame
  static constexpr auto lives = app::Lives::Program;
};

bool has_room_for_profile(toolkit::Ui&);  // the window is wide enough
void measure_room(App&, toolkit::Ui&);    // call it with the whole channel view's region, before the header is drawn

// Drawn at the region's right edge; at most one.
void draw_side_panel(App&, toolkit::Ui&, const discord::model::Channel&);

}
