#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "backend/events/music.h"

// The user's Spotify player as this client last heard of it, for the experiment "Spotify Controller".
namespace ui::spotify_player {

using discord::spotify::Action, discord::spotify::PlayerState;

// Times are the frames' clock.
struct Heard : discord::spotify::Player {
  double at = 0;                     // when the progress was true
  std::optional<std::string> error;  // of the last poll; the rest stays as it was
};

bool is_enabled(App&);
uint64_t progress_ms(const Heard&, double now);  // runs on between two answers

void control(App&, Action);  // shown at once; the answer corrects it

void poll(App&, toolkit::Context&);  // in every frame
void state_arrived(App&, events::SpotifyState&&);
void action_failed(App&, events::SpotifyFailed&&);

}
