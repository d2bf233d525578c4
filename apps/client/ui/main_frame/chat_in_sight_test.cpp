/*
 * Checks which things opened over a channel count as hiding the chat. A signed-in client on a test
 * server runs through a table of openers. Each one must change chat_in_sight and has_waited_since
 * together, and opening the channel again must bring the chat back.
 */
#include <doctest/doctest.h>

#include "app/keyboard.h"
#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "app/wishes/settings.h"
#include "testing/signed_in.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/media_viewer/media_viewer.h"
#include "ui/media_viewer/video_window.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/settings_frame/question.h"

namespace ui::main_frame {

using discord::testing::GENERAL, discord::testing::KITCHEN;

TEST_CASE("pages, windows and viewers hide the chat, and go when the user opens a channel; dialogs do neither") {
  const struct {
    const char* name;
    void (*open)(App&);
    bool hides;
  } cases[]{
      {"settings", [](App& app) { app::wishes::OpenUserSettings{"APPEARANCE"}(app); }, true},
      {"server settings", [](App& app) { app::wishes::OpenServerSettings{KITCHEN}(app); }, true},
      {"a server's page",
       [](App& app) { guild_pages::open_guild_page(app, KITCHEN, guild_pages::GuildPageKind::Boosts); }, true},
      {"a home page", [](App& app) { app::open_home_page(app, app::HomePage::MessageRequests); }, true},
      {"a picture", [](App& app) { media_viewer::open(app, {.address = "https://pictures.test/a.png"}); }, true},
      {"a video", [](App& app) { media_viewer::open_video_window(app, {}); }, true},
      {"a question", [](App& app) { settings_frame::ask(app, {"Delete it?", "It won't come back."}, {}); }, false},
      {"the quick switcher", quick_switcher::toggle, false},
  };
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  // Settling first lets work queued with later run, so the answer reflects the opener or the
  // channel change queued just before.
  const auto is_seen = [&] {
    server.settle();
    return app::chat_in_sight(ana.app) == GENERAL;
  };
  for (const auto& [name, open, hides] : cases) {
    INFO(std::string(name));
    // Also proves that the previous case was undone: a page left open would stop the test here.
    REQUIRE(is_seen());
    // Taken before the opener is queued, so the waiting is measured across the opening.
    const app::Moment before = app::now(ana.app);
    ana.app.later(open);
    // For "settings" hides is true, so the chat must be out of sight. For "a question" it is
    // false, so the chat must stay.
    CHECK(is_seen() != hides);
    CHECK(app::has_waited_since(ana.app, before) != hides);  // otherwise a late answer would take the user away from it
    ana.app.later([](App& app) { app::open_channel(app, GENERAL); });
  }
}

}
