#pragma once

#include "discord/model/message.h"
#include "ui/widgets/names.h"

// What files look like that aren't shown as pictures.
namespace ui::chat {

// `fill` gives way to the translucent grey of gradient themes.
void draw_file_frame(Ui&, Colour fill, Body);

struct FileIcon {
  const char* icon;
  float width, size;
};
void draw_file_header(Ui&, const Attachment&, const FileIcon&);  // the name leads to the file; its size below

}
