#pragma once

#include "app/app.h"
#include "backend/events/relationships.h"

namespace toolkit {
class Ui;
}

namespace ui::friends {

void draw_add_friend(App&, toolkit::Ui&);  // by name
void request_by_name_sent(App&, const events::FriendRequestSent&);

}
