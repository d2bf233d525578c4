#pragma once

#include "app/app.h"

namespace toolkit {
class Context;
class Ui;
}

namespace ui::message_requests {

// First messages of strangers, to be accepted or declined. Fills the region.
void draw_message_requests(App&, toolkit::Ui&);

uint32_t count_message_requests(const store::Store&);  // without spam
void load_open_request(App&, toolkit::Context&);       // a frame step: the messages that show beside the list

}
