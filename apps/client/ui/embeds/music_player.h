#pragma once

#include <optional>

#include "ui/embeds/media_plan.h"
#include "web/embed_view.h"
#include "web/player_addresses.h"

// Links to Spotify and Apple Music: a card that becomes the provider's player on a click, and loads nothing from the
// provider before that.
namespace ui::embeds {

struct MusicPlayer {
  web::ProviderPlayer page;
  float widest = 0, radius = 0;
  uint32_t colour = 0;
};
std::optional<MusicPlayer> music_player_of(const Embed&);

void draw_music_player(App&, Ui&, web::EmbedKey, const Embed&, const MediaPlan&, const MusicPlayer&);

}
