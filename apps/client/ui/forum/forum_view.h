#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

// Forum and media channels: a page of posts in place of messages.
namespace ui::forum {

bool is_shown(App&);
void draw_forum_channel(App&, toolkit::Ui&);  // the open one, with its header; fills the region

}
