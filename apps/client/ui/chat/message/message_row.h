#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/chat/message/message_body.h"
#include "ui/widgets/names.h"

namespace ui::chat {

struct RowLook {
  bool continued = false;  // follows the previous message without picture and header
  bool hovered = false;    // people's animated pictures play
  BodyLook body;
};

struct CozyRow {
  float avatar_x = 0;  // middle of the column of pictures
  std::optional<Rect> avatar;
  std::optional<ThreadAnchor> thread;
};
CozyRow draw_cozy_row(App&, Ui&, const Message&, const RowLook&);

void draw_compact_row(App&, Ui&, const Message&, const RowLook&);  // all in one line

}
