/*
 * Sets the recurring texts of pages and forms in the colours of the current palette. The texts all
 * go through label, and the others differ in font, colour and the space around them. Where a
 * function adds space itself, its caller shouldn't add the same again.
 */
#include "ui/widgets/label.h"

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/capitals.h"
#include "toolkit/groups.h"

namespace ui {

Response label(Ui& ui, const Caption& caption, const FontSpec& font, Colour colour) {
  return Label{.text = Text(caption.shown()).font(font).colour(colour)}.show(ui);
}

Response page_title(Ui& ui, const Caption& caption) {
  const Response title = label(ui, caption, fonts::bold(20), palette::current().header_primary);
  title.describe(WidgetNode::Heading, caption.shown());
  ui.space(16);
  return title;
}

Response field_label(Ui& ui, const Caption& caption, bool required) {
  const palette::Palette& colours = palette::current();
  const auto draw = [&](Ui& ui) { return label(ui, caption, fonts::bold(12), colours.header_secondary); };
  name_next(ui, caption.shown());
  // The star is only drawn. The name given above is the caption without it.
  const Response response = required ? ui.row([&](Ui& ui) {
    // Set within the row, to keep the star close to the caption.
    ui.spacing().x = 2;
    draw(ui);
    label(ui, std::string_view("*"), fonts::bold(12), palette::legible(colours.danger));
  })
                                     : draw(ui);
  ui.space(8);
  return response;
}

Response description(Ui& ui, const Caption& caption) {
  return label(ui, caption, fonts::plain(14), palette::current().text_muted);
}

void note_box(Ui& ui, const Caption& caption) {
  const Frame frame{.inner = Margin::xy(14, 10), .corners = CornerRadii::same(8), .fill = palette::faint(20)};
  frame.show(ui, [&](Ui& ui) {
    // Without this the box would be only as wide as its text.
    ui.set_min_width(ui.available_width());
    label(ui, caption, fonts::plain(14), palette::current().text_normal);
  });
}

void empty_notice(Ui& ui, const Caption& title, const Caption& text) {
  ui.space(40);
  label(ui, i18n::in_capitals(title.shown()), fonts::bold(16), palette::current().header_secondary);
  ui.space(6);
  description(ui, text);
}

void separator(Ui& ui, float space) {
  ui.space(space);
  const Rect line = Rect::from_size(ui.cursor(), {ui.available_width(), 1});
  ui.painter().rect(line, {}, palette::current().border);
  // Painting takes no room in the layout, so the line's own height of 1 is added to the space
  // below it.
  ui.space(1 + space);
}

}
