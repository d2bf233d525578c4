#pragma once

#include <string_view>

#include "toolkit/ui.h"
#include "ui/widgets/names.h"

namespace ui::composer {

// A bar above the message box that says what will happen to its text. True: the bar's cross was clicked.
bool draw_notice_bar(Ui&, std::string_view text, const char* cross);

}
