#pragma once

#include <span>
#include <string_view>

#include "discord/settings_proto/user_settings.h"
#include "ui/widgets/names.h"

namespace ui::expression {

using discord::settings_proto::FavoriteGif;

struct GifTile {
  const FavoriteGif* gif = nullptr;
  std::string_view still{};  // a picture of it; empty: its first frame
};

// Fills the rectangle, with a still picture until the animation is loaded.
void paint_gif(Ui&, const Rect&, std::string_view source, std::string_view still, bool moving);

struct GifGrid {
  Id id;
  std::span<const GifTile> tiles;
  bool moving = true;                                                  // all; false: the one under a resting pointer
  const discord::settings_proto::FrecencySettings* account = nullptr;  // knows which are favourites
};

struct ClickedGif {
  const FavoriteGif* gif = nullptr;
  bool on_star = false;
};
ClickedGif draw_gif_grid(Ui&, const Rect&, const GifGrid&);  // two columns of about the same height

}
