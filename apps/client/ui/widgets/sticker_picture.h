#pragma once

#include "discord/model/snowflake.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui {

struct StickerPicture {
  Snowflake id;
  uint8_t format = 0;  // sticker_format
  bool moving = false;
  Colour tint = palette::WHITE;
};
void paint_sticker(Ui&, const Rect&, const StickerPicture&);  // a faint box while it loads

}
