#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// One row of the message list: the message and what the list says about it.
namespace ui::chat {

struct ListRow {
  const Message& message;
  bool continued = false;     // below the previous one, without a header
  bool new_day = false;       // the first of its day
  bool first_unread = false;  // the "NEW" line stands above it
  bool moving = false;        // the list is being scrolled: rows fly by under the pointer
};

Rect draw_list_row(App&, Ui&, const ListRow&);  // answers where the message is, without the day above it

// What a screen reader says of the row.
std::string spoken_row(App&, const ListRow&);

}
