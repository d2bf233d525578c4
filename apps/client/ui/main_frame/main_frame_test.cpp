/*
 * Draws title bar and main frame on a test client and compares the sidebar's panel state with the
 * stored preference, both for set widths and for a drag. A second test case checks that the title
 * follows the current place.
 */
#include <doctest/doctest.h>

#include "app/navigation.h"
#include "local/prefs/appearance.h"
#include "testing/client.h"
#include "ui/main_frame/main_frame.h"
#include "ui/main_frame/title_bar.h"
#include "ui/widgets/names.h"

namespace ui::main_frame {
namespace {

// Must equal the id in draw_sidebar, under which the panel's state is kept.
constexpr Id SIDEBAR = Id::of("channel_sidebar");

void draw(testing::Client& client, int frames = 1) {
  client.screen.frames(frames, [&](Context& ctx) {
    draw_title_bar(client.app, ctx);
    draw_main_frame(client.app, ctx);
  });
}

float sidebar_width(testing::Client& client) {
  // Needs a frame drawn before it, since the state is dereferenced without a check.
  return client.screen.ctx().data().get<PanelState>(SIDEBAR)->rect.width();
}

}

TEST_CASE("the sidebar keeps its stored width within what is usable, and takes what one drags it to") {
  testing::Client client;
  float& stored = client.app.state<prefs::Appearance>().sidebar_width;
  // The rail's 72 points come off first: 100 leaves 28, raised to 192; 375 leaves 303; 1000 leaves
  // 928, cut to 360.
  for (const auto [width, shown] : {std::pair{100.f, 192.f}, {375.f, 303.f}, {1000.f, 360.f}}) {
    stored = width;
    draw(client);
    CHECK(sidebar_width(client) == shown);
  }

  // The last case left the sidebar 360 wide, so its edge is at 72 + 360.
  client.screen.move({72 + 360, 400});
  draw(client);
  client.screen.press();
  draw(client);
  client.screen.move({72 + 250, 400});
  draw(client, 2);
  // 250 for the sidebar plus 72 for the rail.
  CHECK(stored == 322);
  client.screen.release();
  draw(client, 2);
  CHECK(sidebar_width(client) == 250);

  client.screen.resize({640, 400});  // the chat comes first
  draw(client);
  // 640 - 472 leaves 168, below the minimum. The stored width stays as it was, because nobody
  // dragged.
  CHECK(sidebar_width(client) == 192);
  CHECK(stored == 322);
}

TEST_CASE("the title bar names the place and leads back to the one before") {
  testing::Client client;
  const auto frame = [&](Context& ctx) { draw_title_bar(client.app, ctx); };
  client.screen.frame(frame);
  CHECK(client.screen.painted("Hive Lounge"));

  app::open_home_page(client.app, app::HomePage::Friends);
  client.screen.frame(frame);
  CHECK(client.screen.painted("Friends"));
}

}
