/*
 * Gives file and audio cards their common look: a bordered frame that the caller fills through a
 * body function, and a header row with an icon, the linked name and the size.
 */
#include "ui/chat/cards/file_card.h"

#include <algorithm>

#include "style/palette.h"
#include "text/format/file_names.h"
#include "text/format/number_texts.h"
#include "ui/widgets/icons.h"

namespace ui::chat {

void draw_file_frame(Ui& ui, Colour fill, Body body) {
  constexpr float WIDEST = 398;
  const palette::Palette& colours = palette::current();
  const Frame frame{.inner = Margin::same(16),
                    .outer = Margin::same(1),  // room for the border
                    .corners = CornerRadii::same(8),
                    .fill = colours.gradient ? colours.bg_hover : fill,
                    .line = {1, colours.border}};
  frame.show(ui, [&](Ui& ui) {
    // Leaves out the outer margin of 1 on both sides: 300 available gives 298, and 600 is cut to
    // 398.
    ui.set_max_width(std::min(ui.available_width() - 2, WIDEST));
    body(ui);
  });
}

void draw_file_header(Ui& ui, const Attachment& file, const FileIcon& icon) {
  const palette::Palette& colours = palette::current();
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    // The icon gets a fixed width, so the name starts at the same x whatever the glyph.
    const Rect place = ui.allocate({icon.width, 40}).rect;
    paint_icon(ui.painter(), place.center(), icon.icon, icon.size, colours.interactive_normal);
    ui.column([&](Ui& ui) {
      // Without spacing the size sits right below the name.
      ui.spacing().y = 0;
      ui.hyperlink(Text(format::file_name(name_of(file))).size(16).colour(colours.text_link), file.url);
      ui.label(Text(format::file_size(file.size)).size(12).colour(colours.text_muted));
    });
  });
}

}
