#pragma once

#include "ui/settings_frame/page.h"

namespace ui::server_settings {

extern const settings_frame::Page DELETE_SERVER;  // the sidebar's last entry

void draw_delete_server_dialog(App&, Context&);  // a frame piece

}
