#pragma once

#include "app/app.h"
#include "backend/events/music.h"
#include "ui/widgets/names.h"

// What opens above the buttons of the player's card, one at a time.
namespace ui::spotify_player {

enum class Popout : uint8_t { None, Playlists, Devices, Volume };

void toggle(App&, Popout);
bool is_open(App&, Popout);
void keep_above(App&, Popout, const Rect& button);  // call it whenever its button is drawn, else it closes

void draw_popouts(App&, Context&);
void playlists_arrived(App&, events::SpotifyPlaylists&&);

}
