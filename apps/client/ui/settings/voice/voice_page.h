/*
 * Lets other files refer to the page that voice_page.cpp defines.
 */
#pragma once

#include "ui/settings_frame/page.h"

namespace ui::settings {

extern const settings_frame::Page VOICE_PAGE;

}
