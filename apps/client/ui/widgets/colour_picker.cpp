/*
 * Changes a colour through a picker or through typed hex text. Both write to the caller's number
 * only when they answer true. What is typed is kept under the field's id between passes.
 */
#include "ui/widgets/colour_picker.h"

#include "discord/model/tag_settings.h"
#include "style/colour_math.h"
#include "toolkit/pickers.h"
#include "ui/widgets/text_fields.h"

namespace ui {
namespace {

struct TypedColour {
  std::string text;
};

}

bool colour_picker(Ui& ui, Id id, uint32_t& rgb) {
  Colour colour = colour_math::from_rgb(rgb);
  if (!ColourPicker{.colour = colour, .id = id, .square = {ui.available_width(), 110}, .bar_height = 10}.show(ui))
    return false;
  // Red 0x33, green 0x66 and blue 0xCC give 0x3366CC; alpha is dropped.
  rgb = uint32_t(colour.r << 16 | colour.g << 8 | colour.b);
  return true;
}

// The text follows the colour, except while it is typed in.
bool hex_colour_field(Ui& ui, Id id, uint32_t& rgb) {
  std::string text = ui.ctx().has_focus(id) ? ui.data().get_or(id, TypedColour{}).text : hex_colour(rgb);
  const FieldAnswer field = text_field(ui, {.text = text, .id = id, .label = only_heard("Custom colour"), .limit = 7});
  // Without this, the next pass would lose an unfinished entry.
  ui.data().set(id, TypedColour{text});
  // Text that doesn't parse leaves `rgb` alone.
  const auto typed = field.changed ? parse_hex_colour(text) : std::nullopt;
  if (typed) rgb = *typed;
  return typed.has_value();
}

}
