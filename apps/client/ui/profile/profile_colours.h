#pragma once

#include <optional>

#include "discord/model/profile.h"
#include "drawcore/shape.h"
#include "style/palette.h"
#include "toolkit/style.h"

// The two colours that somebody may choose for a profile, and the cards painted with them.
namespace ui::profile {

using toolkit::Colour, toolkit::CornerRadii, toolkit::Rect;

struct Theme {
  uint32_t primary = 0, accent = 0;  // 0xRRGGBB, as chosen
  Colour top, bottom;                // of the card: the chosen ones, changed so that text is readable
  bool dark = false;
};

// None: no colours chosen, or the user doesn't want to see them.
std::optional<Theme> theme_of(const discord::model::UserProfile*);

palette::Palette palette_on(const std::optional<Theme>&);  // for everything on such a card

// The card behind everything; a theme frames it with the chosen colours.
drawcore::Shape card_shape(const Rect&, const std::optional<Theme>&);

struct CardFrame {
  CornerRadii corners;
  float border = 0;
  float band = 105;  // from the top, in the first colour alone
};
drawcore::Shape framed_card_shape(const Rect&, const std::optional<Theme>&, const CardFrame&);

// From the first colour at the top into the second, which fills the rest.
drawcore::Shape fading_shape(const Rect&, float radius, float length, Colour top, Colour rest);

Colour quiet_text(const palette::Palette&);  // of headings and marks

}
