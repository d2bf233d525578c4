#pragma once

#include "ui/profile/shown_person.h"

// The games that somebody shows on a profile.
namespace ui::profile {

bool has_games(const UserProfile&);

void draw_game_collection(App&, Ui&, const ShownPerson&);  // one row on a small card
void draw_game_board(App&, Ui&, const ShownPerson&);       // all lists, in the full profile

}
