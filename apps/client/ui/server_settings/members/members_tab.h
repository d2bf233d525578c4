#pragma once

#include "ui/settings_frame/page.h"

namespace ui::server_settings {

extern const settings_frame::Page MEMBERS_TAB;

}
