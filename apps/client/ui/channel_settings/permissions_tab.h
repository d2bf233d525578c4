#pragma once

#include "ui/settings_frame/page.h"

namespace ui::channel_settings {

extern const settings_frame::Page PERMISSIONS_TAB;

}
