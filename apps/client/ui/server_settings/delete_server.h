#pragma once

#include "ui/widgets/names.h"

namespace ui::server_settings {

void draw_delete_server_dialog(App&, Context&);  // a frame piece

}
