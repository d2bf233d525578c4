#include "ui/chat/message/stickers.h"

#include "local/prefs/switches.h"
#include "ui/widgets/sticker_picture.h"

namespace ui::chat {
namespace {

bool moves(bool hovered) {
  switch (prefs::switches().animate_stickers) {
  case prefs::AnimateStickers::Always:
    return true;
  case prefs::AnimateStickers::OnInteraction:
    return hovered;
  case prefs::AnimateStickers::Never:
    break;
  }
  return false;
}

}

void draw_stickers(App&, Ui& ui, const Message& message) {
  constexpr float SIDE = 160;
  for (const StickerItem& sticker : message.sticker_items) {
    const Response cell = ui.allocate({SIDE, SIDE});
    cell.describe(WidgetNode::Image, sticker.name).tooltip(sticker.name);
    paint_sticker(ui, cell.rect, {.id = sticker.id, .format = sticker.format_type, .moving = moves(cell.hovered())});
  }
}

}
