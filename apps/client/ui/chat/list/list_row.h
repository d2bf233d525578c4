#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// One row of the message list: the message and what the list says about it.
namespace ui::chat {

struct ListRow {
  const Message& message;
  bool continued = false;     // follows the previous one without a header of its own
  bool new_day = false;       // the first of its day
  bool first_unread = false;  // the "NEW" line is above it
  bool moving = false;        // the list is being scrolled, and rows pass quickly under the pointer
};

Rect draw_list_row(App&, Ui&, const ListRow&);  // returns the message's rectangle, without the date above it

// What a screen reader says of the row.
std::string spoken_row(App&, const ListRow&);

}
