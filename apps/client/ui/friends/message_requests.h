#pragma once

#include "app/app.h"
#include "backend/events/relationships.h"

namespace toolkit {
class Ui;
}

namespace ui::friends {

// First messages of strangers, to be accepted or declined. Fills the region.
void draw_message_requests(App&, toolkit::Ui&);

void open_message_requests(App&);
void previews_loaded(App&, const events::MessageRequestPreviews&);

}
