#pragma once

#include "app/app.h"
#include "ui/settings_frame/page.h"

namespace json {
class Reader;
}

namespace ui::server_settings {

extern const settings_frame::Page MEMBERS_TAB;

void member_left(app::App&, json::Reader&);  // a dispatch

}
