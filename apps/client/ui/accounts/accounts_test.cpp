/*
 * Drives the account dialogs and the own popout the way a user would, with clicks, keys and typed
 * text, and then checks what was sent, painted or announced. The popout and custom status cases
 * run on a bare client through `Own`; the cases for managing accounts sign in to a test server and
 * overwrite the saved list first.
 */
#include <doctest/doctest.h>

#include "app/account/session.h"
#include "backend/commands/presence.h"
#include "local/accounts.h"
#include "testing/clicks.h"
#include "testing/client.h"
#include "testing/heard.h"
#include "ui/accounts/custom_status.h"
#include "ui/accounts/manage_accounts.h"
#include "ui/accounts/own_popout.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/widgets/names.h"

namespace ui::accounts {
namespace {

// Draws the frame pieces for each frame it runs, so the popout and the dialogs appear as soon as
// their state is open.
struct Own {
  testing::Client client;

  void frames(int n) {
    client.screen.frames(n, [this](Context& ctx) { main_frame::draw_frame_pieces(client.app, ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [this](Context& ctx) { main_frame::draw_frame_pieces(client.app, ctx); });
    // A click only queues its effect in many places, so more frames follow before a test looks at
    // the result.
    frames(2);
  }
  backend::commands::PresenceUpdate saved() { return client.sent<backend::commands::UpdatePresence>().presence; }
};

}

TEST_CASE("own popout: a chosen status is saved and leaves the custom one alone") {
  Own own;
  own_popout::toggle(own.client.app, Rect{{8, 730}, {360, 790}});
  own.frames(3);
  own.click("Online");
  own.click("Do Not Disturb");
  CHECK(own.saved().status == "dnd");
  CHECK(own.saved().custom_status->text == "rewriting it from scratch");
  // This row belongs to the popout, so its absence shows that the choice closed it.
  CHECK_FALSE(own.client.screen.painted("Switch Accounts"));
}

TEST_CASE("manage accounts: whoever hears it is told whose menu signs out whom") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  auto& accounts = ana.app.state<::accounts::Saved>().list;
  accounts = {{.id = {"", Snowflake{1}}, .username = "ana"}, {.id = {"", Snowflake{2}}, .username = "ben"}};
  testing::listen(ana);
  manage_accounts::open(ana.app);
  CHECK(ana.shows("Add an account"));
  const std::string heard = testing::heard(ana);
  CHECK(heard.contains("More | ana\n"));
  CHECK(heard.contains("More | ben\n"));
}

TEST_CASE("manage accounts: a user who logs another account out stays signed in") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  // The saved account has user id 2 and isn't the one signed in, so the session must survive its
  // logout.
  ana.app.state<::accounts::Saved>().list = {{.id = {"", Snowflake{2}}, .username = "ben"}};
  manage_accounts::open(ana.app);
  server.settle();
  testing::click_last(ana, "More");
  ana.click("Log out");
  CHECK(ana.app.state<app::Session>().wanted);
}

TEST_CASE("custom status: what is typed goes out, the emoji stays until all is cleared") {
  Own own;
  edit_custom_status(own.client.app);
  own.frames(3);
  // Selects the whole old text, so that typing replaces it. Both modifiers are set because the
  // shortcut's key differs between platforms.
  own.client.screen.key(Key::A, {.ctrl = true, .command = true});
  own.frames(1);
  // The space at the end is there to be trimmed: "resting " is saved as "resting".
  own.client.screen.type("resting ");
  own.frames(1);
  own.click("Save");
  CHECK(own.saved().custom_status->text == "resting");
  CHECK(own.saved().custom_status->emoji_name == "🐙");
  CHECK_FALSE(own.client.screen.painted("Set a custom status"));

  edit_custom_status(own.client.app);
  own.frames(3);
  own.click("Clear status");
  // Clearing drops the emoji too, while the presence status in the same update stays as it was.
  CHECK_FALSE(own.saved().custom_status);
  CHECK(own.saved().status == "online");
}

}
