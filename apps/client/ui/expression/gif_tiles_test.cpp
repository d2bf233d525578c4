/*
 * Counts how often the grid asks for an animation while it is scrolled and after it has come to
 * rest.
 */
#include <doctest/doctest.h>

#include "media/image_addresses.h"
#include "testing/client.h"
#include "ui/expression/gif_tiles.h"

namespace ui::expression {

TEST_CASE("no GIF begins to load while the grid is scrolled") {
  ::testing::Client client;
  auto& screen = client.screen;
  FavoriteGif gif;
  gif.src = "https://a/cat.mp4";
  const std::vector<GifTile> tiles(40, {&gif});
  int asked = 0;
  media::set_motion({});
  media::play_animations([&](std::string_view) { return ++asked, std::nullopt; });
  const auto draw = [&](Context& ctx) {
    // Each pass counts from zero, so the checks see the last one alone.
    asked = 0;
    CentralPanel{}.show(ctx, [&](Ui& ui) { draw_gif_grid(ui, {{0, 0}, {400, 400}}, {Id::of("grid"), tiles}); });
  };
  screen.move({100, 100});
  screen.frames(3, draw);
  screen.wheel({0, -50});
  screen.frame(draw);
  CHECK(asked == 0);
  screen.frames(60, draw);
  CHECK(asked > 0);
  // The loader refers to this test's locals and must not outlast them.
  media::play_animations({});
}

}
