/*
 * Draws the fields for a role's name, colour, listing and mentions, and writes each change
 * straight into the caller's role edit. Swatches, colour picker and hex field all work on the same
 * number, in which 0 means the default colour. The hex field also keeps its own text in the page's
 * state and follows the number when something else has changed it. Typed text goes through
 * `colour_from_hex`.
 */
#include "ui/server_settings/roles/role_display.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "discord/model/tag_settings.h"
#include "style/palette.h"
#include "ui/server_settings/role_column.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"
#include "ui/widgets/tooltips.h"

namespace ui::server_settings::roles {
namespace {

constexpr uint32_t PRESETS[] = {0x1ABC9C, 0x2ECC71, 0x3498DB, 0x9B59B6, 0xE91E63, 0xF1C40F, 0xE67E22,
                                0xE74C3C, 0x95A5A6, 0x607D8B, 0x11806A, 0x1F8B4C, 0x206694, 0x71368A,
                                0xAD1457, 0xC27C0E, 0xA84300, 0x992D22, 0x979C9F, 0x546E7A};
constexpr Vec2 LARGE_SWATCH{66, 50};
// Ten swatches of 20 with nine gaps of 8 take 272; an eleventh would need 300.
constexpr float PRESETS_WIDTH = 276;  // ten in a row

// The text stays as it was typed, as long as it means the role's colour.
struct HexField {
  std::string text;
  // The colour that `text` stands for; a difference from the role's colour shows that the text is
  // out of date.
  uint32_t colour = 0;
};

void draw_custom_colour(Ui& ui, uint32_t& rgb) {
  Colour colour = role_colour(rgb);
  ui.style().interact_size = LARGE_SWATCH;
  const Response button = ColourButton{colour, Id::of("role_colour")}.show(ui);
  tooltip(button, "Custom colour").describe(WidgetNode::Button, i18n::translate("Custom colour"));
  // Written only on a change. Otherwise a role with 0 would be given the default grey as a colour
  // of its own just by being drawn.
  if (button.changed()) rgb = uint32_t(colour.r << 16 | colour.g << 8 | colour.b);
  const bool is_custom = rgb != 0 && std::ranges::count(PRESETS, rgb) == 0;
  // Weighted brightness picks the icon's colour. The default grey (153, 170, 181) gives about 166,
  // so its icon is black.
  const bool is_bright = 0.299f * colour.r + 0.587f * colour.g + 0.114f * colour.b > 160;
  paint_icon(ui.painter(), button.rect.center(), is_custom ? icons::CHECK : icons::EDIT, is_custom ? 18 : 13,
             is_bright ? palette::black(255) : palette::WHITE);
}

void draw_presets(Ui& ui, uint32_t& rgb) {
  ui.column([&](Ui& ui) {
    ui.set_width(std::min(PRESETS_WIDTH, ui.available_width()));
    ui.style().interact_size.y = 20;
    ui.wrapping_row([&](Ui& ui) {
      name_next(ui, i18n::translate("Colours"));
      ui.spacing() = {8, 10};
      for (const uint32_t preset : PRESETS)
        if (colour_swatch(ui, preset, {20, 20}, preset == rgb).clicked()) rgb = preset;
    });
  });
}

void draw_swatches(Ui& ui, uint32_t& rgb) {
  // The 26 are two spacings of 10 and the extra 6 below, so one row needs 132 + 26 + 276 = 434.
  const bool fits_in_a_row = ui.available_width() >= 2 * LARGE_SWATCH.x + 26 + PRESETS_WIDTH;
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    ui.spacing().x = 10;
    if (tooltip(colour_swatch(ui, DEFAULT_ROLE_COLOUR, LARGE_SWATCH, rgb == 0), "Default").clicked()) rgb = 0;
    // The scope is there because the function changes the style for its large button.
    ui.scope([&](Ui& ui) { draw_custom_colour(ui, rgb); });
    ui.space(6);
    if (fits_in_a_row) draw_presets(ui, rgb);
  });
  if (fits_in_a_row) return;
  ui.space(10);
  draw_presets(ui, rgb);
}

void draw_hex_row(Ui& ui, Snowflake role, HexField& hex, uint32_t& rgb, bool enabled) {
  // A swatch, the picker or another role has changed the colour, so the text is written anew; 0
  // gives an empty field with the hint.
  if (hex.colour != rgb) hex = {rgb ? fmt::format("#{:06X}", rgb) : "", rgb};
  ui.sized({ui.available_width(), 36}, Layout::row(), [&](Ui& ui) {
    ui.spacing().x = 8;
    const Caption name = std::string_view("Hex");
    description(ui, name);
    const TextField field{.text = hex.text,
                          .id = Id::of("role_hex", role),
                          .label = only_heard(name),
                          .hint = std::string_view("#99AAB5"),
                          .limit = 7,
                          .enabled = enabled,
                          .width = 120};
    // Both colours are set together, so the next frame doesn't rewrite the text: "fff" stays and
    // isn't turned into "#FFFFFF". Text that can't be read leaves the role's colour as it was.
    if (text_field(ui, field).changed) rgb = hex.colour = colour_from_hex(hex.text).value_or(rgb);
  });
}

}

// The role's ID is part of it, so two roles never share a field's state.
Id role_name_field(Snowflake role) {
  return Id::of("role_name", role);
}

void draw_role_display(App& app, Ui& ui, Snowflake id, discord::routes::RoleEdit& role, bool enabled) {
  text_field(ui,
             {.text = role.name, .id = role_name_field(id), .label = "ROLE NAME", .limit = 100, .enabled = enabled});
  ui.space(12);
  separator(ui, 0);
  ui.space(28);
  field_label(ui, "ROLE COLOR");
  description(ui, "Members use the colour of the highest role they have on the roles list.");
  ui.space(12);
  ui.enabled_if(enabled, [&](Ui& ui) { draw_swatches(ui, role.color); });
  ui.space(12);
  draw_hex_row(ui, id, settings_frame::state<HexField>(app), role.color, enabled);
  separator(ui);
  toggle_row(ui, "Display role members separately from online members", role.hoist, {}, enabled);
  line_below_row(ui);
  toggle_row(ui, "Allow anyone to @mention this role", role.mentionable,
             "Note: Members with the \"Mention @everyone, @here, and All Roles\" permission will always be able to "
             "ping this role.",
             enabled);
}

std::optional<uint32_t> colour_from_hex(std::string_view typed) {
  typed = text::trim(typed);
  // For "#" alone the search finds nothing and returns the largest number, which `min` cuts down
  // to the length.
  typed.remove_prefix(std::min(typed.find_first_not_of('#'), typed.size()));
  std::string digits;
  // Short colours have each digit doubled: " #1ac " is trimmed to "1ac" and becomes "11aacc".
  for (const char digit : typed) digits.append(typed.size() == 3 ? 2 : 1, digit);
  return parse_hex_colour(digits);
}

}
