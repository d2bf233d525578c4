#include "ui/chat/cards/stickers.h"

#include "local/prefs/applied.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/expression/sticker_popout.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/sticker_picture.h"

namespace ui::chat {
namespace {

bool moves(bool hovered) {
  switch (prefs::applied().chat.animate_stickers) {
  case prefs::AnimateStickers::Always:
    return true;
  case prefs::AnimateStickers::OnInteraction:
    return hovered;
  case prefs::AnimateStickers::Never:
    break;
  }
  return false;
}

void draw_sticker_name(Ui& ui, const std::string& name) {
  const Colour ink = palette::current().header_primary;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 4;
    paint_icon(ui.painter(), ui.allocate({14, 14}).rect.center(), icons::STICKER, 14, ink);
    label(ui, name, fonts::plain(14), ink);
  });
}

}

void draw_stickers(App& app, Ui& ui, const Message& message) {
  constexpr float SIDE = 160;
  for (const StickerItem& sticker : message.sticker_items) {
    const Response cell = ui.allocate({SIDE, SIDE}, Sense::clicks());
    const bool is_open = expression::anchor_sticker_popout(app, sticker.id, message.id, cell.rect);
    cell.hand().describe(WidgetNode::Image, sticker.name);
    if (!is_open) cell.tooltip_at_pointer([&](Ui& ui) { draw_sticker_name(ui, sticker.name); });
    paint_sticker(ui, cell.rect,
                  {.id = sticker.id, .format = sticker.format_type, .moving = moves(cell.hovered() || is_open)});
    if (cell.clicked())
      app.later([sticker, rect = cell.rect, id = message.id](App& app) {
        expression::toggle_sticker_popout(app, sticker, rect, id);
      });
  }
}

}
