#include <cstdlib>

#include <doctest/doctest.h>

#include "app/navigation.h"
#include "style/palette.h"
#include "testing/client.h"
#include "toolkit/containers.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/sidebar/channel_sidebar.h"
#include "ui/sidebar/server_rail.h"
#include "ui/sidebar/user_panel.h"

namespace {

using namespace toolkit;
using discord::model::Snowflake;

// The left side of the window, as the main frame lays it out.
struct LeftSide {
  ::testing::Client client;

  void draw(Context& ctx) {
    const auto& colours = palette::current();
    const auto panel = [&](const char* name, float width, Colour fill, auto body) {
      Panel{.id = Id::of(name), .size = width, .min = width, .max = width, .line = false, .frame = Frame{.fill = fill}}
          .show(ctx, body);
    };
    panel("rail", 72, colours.bg_tertiary, [&](Ui& ui) { ui::sidebar::draw_rail(client.app, ui); });
    panel("list", 303, colours.bg_secondary, [&](Ui& ui) { ui::sidebar::draw_channel_sidebar(client.app, ui); });
    CentralPanel{.frame = Frame{.fill = colours.bg_primary}}.show(ctx, [](Ui&) {});
    const float bottom = ctx.screen_rect().max.y - 8;
    const Rect card{{8, bottom - ui::sidebar::user_panel_height(client.app)}, {8 + 359, bottom}};
    ui::sidebar::draw_user_panel(client.app, ctx, card);
    ui::draw_frame_pieces(client.app, ctx);
  }
  void frames(int n = 3) {
    client.screen.frames(n, [&](Context& ctx) { draw(ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [&](Context& ctx) { draw(ctx); });
    frames();
  }
  const app::Place& place() { return app::place(client.app); }
  void save(const char* name) {
    if (const char* folder = std::getenv("PICTURES")) client.screen.save_picture(std::string(folder) + "/" + name, 2);
  }
};

}

TEST_CASE("the sidebar shows the server's channels, and a click opens one") {
  LeftSide side;
  side.frames(5);
  side.save("server.png");
  CHECK(side.client.screen.painted("Hive Lounge"));
  side.click("gifs");
  CHECK(side.place().channel == Snowflake{17});
  side.click("Direct Messages");
  side.save("home.png");
  side.click("Favourites");
  side.save("favourites.png");
}
