#pragma once

#include "drawcore/textures.h"
#include "imaging/picture.h"

namespace media {

drawcore::RgbaImage program_icon();  // 64 pixels wide, for the desktop: windows, tray, notifications

// A red disc in the icon's corner, for what is unread.
struct Badge {
  bool is_shown = false;
  uint32_t count = 0;  // shown on the disc, as "9+" from 10 on; 0: a white dot
  bool operator==(const Badge&) const = default;
};
imaging::Picture badged_program_icon(Badge);

}
