/*
 * Drives a signed-in client against a test server and presses real key combinations, to check the
 * shortcuts through the whole app. The cases cover the overlay, its hand-over to the quick
 * switcher, two keys in quick succession, and reconnecting.
 */
#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/navigation.h"
#include "testing/signed_in.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/shortcuts/overlay.h"

namespace {

using namespace discord::testing;
using toolkit::Key;

constexpr toolkit::Modifiers CTRL{.ctrl = true, .command = true};

TEST_CASE("shortcuts: the overlay closes on Escape, and gives way to the quick switcher") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::Slash, CTRL);
  CHECK(ana.shows("Toggle QuickSwitcher"));
  ana.key(Key::Escape);
  CHECK_FALSE(ui::shortcuts::is_overlay_open(ana.app));

  ana.key(Key::Questionmark, CTRL);
  // The overlay is open at this point, so the shortcut takes the longer way: it closes the overlay
  // first and toggles the switcher later.
  ana.key(Key::K, CTRL);
  CHECK_FALSE(ui::shortcuts::is_overlay_open(ana.app));
  CHECK(ui::quick_switcher::is_open(ana.app));
}

TEST_CASE("shortcuts: what Escape has closed is out of the way of the key that follows at once") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::K, CTRL);
  // A single frame follows each key here, so Ctrl+K arrives in the very next frame after Escape,
  // when a layer just closed might still count as open.
  ana.screen.key(Key::Escape);
  ana.frame();
  CHECK_FALSE(ui::quick_switcher::is_open(ana.app));
  ana.screen.key(Key::K, CTRL);
  ana.frame();
  CHECK(ui::quick_switcher::is_open(ana.app));
}

TEST_CASE("shortcuts: Ctrl+R connects anew and returns to the same channel") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.click("recipes");
  // Noted before the reload. A higher number afterwards shows that a new session began, as the
  // channel alone would look the same without any reload.
  const uint64_t session = ana.app.state<app::Session>().number;
  ana.key(Key::R, CTRL);
  CHECK(ana.app.state<app::Session>().number > session);
  // Returning to the channel takes an answer from the server, so this waits for up to five seconds
  // instead of checking once.
  CHECK(server.until([&] { return app::place(ana.app).channel == RECIPES; }, std::chrono::seconds(5)));
}

}
