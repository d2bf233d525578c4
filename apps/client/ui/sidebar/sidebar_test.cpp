#include <cstdlib>

#include <doctest/doctest.h>

#include "app/navigation.h"
#include "backend/commands/requests.h"
#include "local/prefs/notifications.h"
#include "store/read_states.h"
#include "store/store.h"
#include "style/gradients.h"
#include "style/toolkit_style.h"
#include "testing/client.h"
#include "toolkit/containers.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/sidebar/channel_sidebar.h"
#include "ui/sidebar/rail_drag.h"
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
      Panel{.id = Id::of(name), .size = width, .line = false, .frame = Frame{.fill = fill}}.show(ctx, body);
    };
    panel("rail", 72, colours.bg_tertiary, [&](Ui& ui) { ui::sidebar::draw_rail(client.app, ui); });
    panel("list", 303, colours.bg_secondary, [&](Ui& ui) { ui::sidebar::draw_channel_sidebar(client.app, ui); });
    CentralPanel{.frame = Frame{.fill = colours.bg_primary}}.show(ctx, [](Ui&) {});
    const float bottom = ctx.screen_rect().max.y - 8;
    const Rect card{{8, bottom - ui::sidebar::user_panel_height(client.app)}, {8 + 359, bottom}};
    ui::sidebar::draw_user_panel(client.app, ctx, card);
    ui::main_frame::draw_frame_pieces(client.app, ctx);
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
  side.click("Favorites");
  side.save("favourites.png");
}

TEST_CASE("a closed category shows what is new in it and what is open") {
  LeftSide side;
  side.frames();
  side.click("Text Channels");
  CHECK(side.client.screen.painted("general"));
  CHECK(side.client.screen.painted("plindor-dev"));  // has mentions
  CHECK_FALSE(side.client.screen.painted("gifs"));
  side.click("Text Channels");
  CHECK(side.client.screen.painted("gifs"));
}

TEST_CASE("closing the open conversation leads to the friends") {
  using backend::commands::HttpRequest;
  LeftSide side;
  side.frames();
  side.click("Direct Messages");
  side.click("Pebble");
  REQUIRE(side.place().channel == Snowflake{30});
  side.client.forget_sent();
  side.click("Close DM");
  CHECK(side.client.sent<HttpRequest>().path == "/channels/30?silent=false");
  CHECK(side.place().home);
  CHECK_FALSE(side.place().channel);
}

TEST_CASE("a group without a picture shows its letters among the servers, not a member's face") {
  LeftSide side;
  store::add_mention(side.client.app.store(), {31}, {1}, store::AsOf::now());
  side.frames();
  side.save("group.png");
  CHECK(side.client.screen.painted("pp"));
}

TEST_CASE("a server is dragged out of its folder") {
  LeftSide side;
  auto& screen = side.client.screen;
  side.frames();
  side.click("Hobby Stuff");
  const auto center = [&](const char* label) { return screen.find(label)->rect.center(); };
  const Vec2 from = center("Modders Corner"), folder = center("Hobby Stuff");

  screen.move(from);
  screen.press();
  side.frames(1);
  screen.move(from - Vec2{0, 20});
  side.frames(1);
  screen.move({folder.x, folder.y - 20});  // its upper end: before the folder
  side.frames(2);
  screen.release();
  side.frames(2);
  const auto& folders = side.client.app.store()->guild_folders;
  REQUIRE(folders.size() == 2);
  CHECK(folders[0].guild_ids == std::vector{Snowflake{20}});
  CHECK_FALSE(folders[0].id);
  CHECK(side.client.sent<backend::commands::HttpRequest>().path == "/users/@me/settings-proto/1");
}

TEST_CASE("where a dragged server or folder would go") {
  using namespace ui::sidebar;
  const auto place = [](int row) { return Rect::from_size({0, 48.f * float(row)}, {72, 48}); };
  RailMarks marks;
  marks.targets = {
      {DropTarget::Server, place(0), 1}, {DropTarget::Folder, place(1), 7}, {DropTarget::OpenFolder, place(2), 8, 2}};
  marks.folders = {{place(1), place(1), 7}, {{{0, 96}, {72, 192}}, {{12, 92}, {60, 188}}, 8}};
  struct {
    Dragged item;
    float y;
    std::optional<std::pair<Placement, uint64_t>> drop;
  } cases[]{
      {{Dragged::Server, 3}, 19, {{Placement::BeforeGuild, 1}}},
      {{Dragged::Server, 3}, 20, {{Placement::AfterGuild, 1}}},
      {{Dragged::Server, 1}, 20, {}},
      {{Dragged::Server, 1}, 48 + 9, {{Placement::BeforeFolder, 7}}},
      {{Dragged::Server, 1}, 48 + 20, {{Placement::IntoFolder, 7}}},
      {{Dragged::Server, 1}, 48 + 31, {{Placement::AfterFolder, 7}}},
      {{Dragged::Server, 1}, 96 + 19, {{Placement::BeforeFolder, 8}}},
      {{Dragged::Server, 1}, 96 + 30, {{Placement::BeforeGuild, 2}}},
      {{Dragged::Server, 2}, 96 + 30, {}},
      {{Dragged::Folder, 7}, 60, {}},
      {{Dragged::Folder, 7}, 100, {{Placement::BeforeFolder, 8}}},
      {{Dragged::Folder, 7}, 180, {{Placement::AfterFolder, 8}}},
      {{Dragged::Folder, 7}, 10, {{Placement::BeforeGuild, 1}}},
  };
  for (const auto& c : cases) {
    INFO(c.item.kind, " ", c.item.id, " at ", c.y);
    const auto drop = find_drop(c.item, marks, c.y);
    REQUIRE(drop.has_value() == c.drop.has_value());
    if (drop) CHECK(std::pair(drop->placement, drop->target) == *c.drop);
  }
}

TEST_CASE("the microphone's button lets one hear again, too") {
  LeftSide side;
  side.frames();
  side.click("Deafen");
  CHECK(side.client.screen.find("Mute")->value == "on");
  side.click("Mute");
  const auto& voice = side.client.app.state<prefs::SelfVoice>();
  CHECK_FALSE(voice.self_deaf);
  CHECK_FALSE(voice.self_mute);
}

TEST_CASE("the sidebar's texts take the colours of other themes") {
  LeftSide side;
  const auto show = [&](palette::Palette colours, const char* name) {
    palette::apply(colours, side.client.screen.ctx());
    side.click("Quill");
    const auto texts = side.client.screen.texts();
    const auto has_colour = [&](Colour colour) {
      return std::ranges::any_of(texts, [&](const auto& text) { return text.colour == colour; });
    };
    CHECK(has_colour(colours.header_primary));
    const Colour dark_theme = palette::for_theme("dark").header_primary;
    if (colours.header_primary != dark_theme) CHECK_FALSE(has_colour(dark_theme));
    side.save(name);
  };
  side.click("Direct Messages");
  show(palette::for_theme("light"), "light.png");
  const auto& preset = palette::gradient_presets()[3];
  show(palette::with_preset(palette::for_theme(preset.light ? "light" : "dark"), preset), "gradient.png");
  palette::apply(palette::for_theme("dark"), side.client.screen.ctx());
}

TEST_CASE("one's own card makes way for the microphone's menu") {
  LeftSide side;
  side.frames(5);
  side.click(display_name(*side.client.app.store()->me));
  REQUIRE(side.client.screen.painted("Edit Profile"));
  side.click("Input Options");
  CHECK(side.client.screen.painted("Voice Settings"));
  CHECK_FALSE(side.client.screen.painted("Edit Profile"));
}
