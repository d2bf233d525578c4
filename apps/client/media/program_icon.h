#pragma once

#include "drawcore/textures.h"

namespace media {

drawcore::RgbaImage program_icon();  // 64 pixels wide, for the desktop: windows, tray, notifications

}
