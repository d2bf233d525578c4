#pragma once

#include "app/people/registry.h"
#include "ui/badges/user_badges.h"
#include "ui/widgets/names.h"

// What shows above a badge while the pointer rests on it.
namespace ui::badges {

void show_badge_card(Ui&, const Rect& icon, const Badge&);
void show_client_card(Ui&, const Rect& icon, const app::ClientUser&);  // the badge of people who use this client

const char* client_tier(int64_t since, int64_t now);  // Unix seconds

// How text looks on badge cards and in the badge window.
Colour quiet_colour();
void draw_badge_title(Ui&, std::string_view, const FontSpec&, Colour, float line_height = 18);  // centred

}
