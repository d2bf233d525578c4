#pragma once

#include <string_view>

#include "app/app.h"
#include "base/json/value.h"
#include "ui/widgets/names.h"

namespace ui::settings::connections {

void draw_connection_card(App&, Ui&, const json::Value& connection);
void paint_platform_icon(Ui&, const Rect&, std::string_view type);  // its mark, else its first letter

}
