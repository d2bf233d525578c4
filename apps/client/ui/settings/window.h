#pragma once

#include <string_view>

#include "ui/settings_frame/page.h"

namespace ui::settings {

void open(App&, std::string_view page_key = {});  // no key: the page that was shown last
bool is_open(App&);
void toggle(App&);  // opens nothing over a popout or dialog

}
