#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// The places of the banner and of the avatar over its lower edge. The status bubble is placed by both.
struct BannerPlaces {
  Rect all, banner, avatar;
};

void paint_banner(Ui&, const ShownPerson&, const Rect&, float radius);
// `inset`: how far the card's coloured frame reaches in.
BannerPlaces draw_banner(App&, Ui&, const ShownPerson&, float width, float inset);

// A round button over a picture, or a square one on a card.
struct BannerButton {
  const char* icon = "";
  Caption tooltip{};
  bool round = true;
  bool enabled = true;
  Colour ink = palette::WHITE;
};
Response banner_button(Ui&, const Rect&, Id, const BannerButton&);

// The banner once more, blurred, behind the upper part of a large card.
void paint_banner_backdrop(Ui&, const ShownPerson&, const Rect& card, float radius);

std::string moving_avatar_url(const User&, int size);  // of the whole animation if the avatar moves
void view_avatar(App&, const User&);

}
