#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// The channel's messages, with their scroll bar. Fills the region.
void draw_message_list(App&, toolkit::Ui&, const discord::model::Channel&);

// How far the open channel's list is scrolled: the view's top, and its largest possible value.
struct ListPosition {
  float top = 0, end = 0;
};
ListPosition list_position(App&);
void scroll_list(App&, float points);  // positive: towards newer messages

}
