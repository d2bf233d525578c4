#pragma once

#include <string_view>

#include "toolkit/ui.h"
#include "ui/widgets/names.h"

namespace ui::composer {

// Stands above the message box and tells what will become of its text. True: its cross was clicked.
bool draw_notice_bar(Ui&, std::string_view text, const char* cross);

}
