#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// What the user wants beside a channel, by its kind.
struct SidePanels {
  bool members = true;        // of a server
  bool group_members = true;  // of a group conversation
  bool profile = true;        // of the other one in direct messages
  bool has_room = true;       // for a list of members: in this frame the chat keeps its width beside it
  static constexpr auto lives = app::Lives::Program;
};

bool has_room_for_profile(toolkit::Ui&);  // the window is wide enough
void measure_room(App&, toolkit::Ui&);    // with the whole channel view's region, before its header

// At the region's right edge; at most one.
void draw_side_panel(App&, toolkit::Ui&, const discord::model::Channel&);

}
