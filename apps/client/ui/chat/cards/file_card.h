#pragma once

#include "discord/model/message.h"
#include "ui/widgets/names.h"

// The look of files that aren't shown as pictures.
namespace ui::chat {

// In themes with a gradient a translucent grey replaces `fill`.
void draw_file_frame(Ui&, Colour fill, Body);

struct FileIcon {
  const char* icon;
  float width, size;
};
void draw_file_header(Ui&, const Attachment&, const FileIcon&);  // the name is a link to the file; its size is below

}
