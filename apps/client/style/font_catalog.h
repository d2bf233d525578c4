/*
 * Declares how theme faces and a CJK script become a font catalog.
 */
#pragma once

#include "drawcore/text/font_catalog.h"
#include "style/fallback_fonts.h"
#include "style/fonts.h"

namespace fonts {

drawcore::text::FontCatalog build_font_catalog(const ThemeFaces&, CjkScript);

}
