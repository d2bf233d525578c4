/*
 * Declares the settings page that shows the program's memory use.
 */
#pragma once

#include "ui/settings_frame/page.h"

namespace ui::process_viewer {

extern const settings_frame::Page PAGE;

}
