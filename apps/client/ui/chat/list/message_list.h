#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// The channel's messages, with their scroll bar. Fills the region.
void draw_message_list(App&, toolkit::Ui&, const discord::model::Channel&);

// Where the open channel's list stands: the view's top, and the furthest it can get.
struct ListPosition {
  float top = 0, end = 0;
};
ListPosition list_position(App&);
void scroll_list(App&, float points);  // + towards newer messages

}
