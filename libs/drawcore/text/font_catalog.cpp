/*
 * Builds the default catalog from four fonts carried in the program. The names are keys that tie
 * the families to them.
 */
#include "drawcore/text/font_catalog.h"

#include "base/carried.h"

extern "C" const base::CarriedFile carried_hack, carried_symbola, carried_dejavu_sans, carried_noto_symbols;

namespace drawcore::text {

FontCatalog FontCatalog::built_in() {
  FontCatalog catalog;
  catalog.fonts = {{"Hack", {.bytes = carried_hack.bytes()}},
                   {"NotoEmoji-Regular", {.bytes = carried_symbola.bytes(), .tweak = {.scale = 0.81f}}},
                   {"Ubuntu-Light", {.bytes = carried_dejavu_sans.bytes()}},
                   {"emoji-icon-font", {.bytes = carried_noto_symbols.bytes(), .tweak = {.scale = 0.9f}}}};
  // In order of fallback: a FontStack asks from the left. Each name must be a key in fonts, or
  // FontSystem stops the program.
  catalog.families = {{{FontFamily::Proportional, {}}, {"Ubuntu-Light", "NotoEmoji-Regular", "emoji-icon-font"}},
                      {{FontFamily::Monospace, {}}, {"Hack", "Ubuntu-Light", "NotoEmoji-Regular", "emoji-icon-font"}}};
  return catalog;
}

}
