#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/file_choice.h"
#include "app/navigation.h"
#include "app/wishes/settings.h"
#include "base/files.h"
#include "imaging/encode.h"
#include "local/data_folders.h"
#include "local/prefs/privacy.h"
#include "local/prefs/voice.h"
#include "store/store.h"
#include "testing/signed_in.h"

namespace {

using toolkit::Key;

struct Page {
  Page(std::string_view name, const char* key) : me{server, name} {
    me.app.later(app::wishes::OpenUserSettings{key});
    server.settle();
  }

  // The first field has the keyboard when its form appears.
  void fill(std::initializer_list<std::string_view> fields) {
    for (const std::string_view& text : fields) {
      me.type(text);
      me.key(&text == fields.end() - 1 ? Key::Enter : Key::Tab);
    }
  }

  testing::Server server;
  testing::SignedIn me;
};

TEST_CASE("account: a wrong password is told and keeps the form; the second factor lets the change through") {
  Page page("cleo", "ACCOUNT");
  page.me.click("Username: Edit");
  page.fill({"clementine", "cle"});
  CHECK(page.me.shows("Password does not match."));

  page.fill({"cleo"});  // replaces the wrong one
  CHECK(page.me.shows("Verify it's you"));
  page.fill({"123 4-5"});  // spaces and dashes are no part of a code
  CHECK(page.me.shows("Invalid two-factor code"));
  page.me.type("6");
  page.me.click("Confirm");

  CHECK(page.me.shows("Username changed."));
  CHECK(page.me.app.store()->me->username == "clementine");
}

TEST_CASE("notifications: without Voice chimes nothing rings, so that can't be switched on") {
  Page page("ana", "NOTIFICATIONS");
  CHECK(page.me.screen.find("Incoming ring")->enabled);
  page.me.app.state<prefs::VoicePrefs>().sounds = false;
  page.me.frame();
  CHECK_FALSE(page.me.screen.find("Incoming ring")->enabled);
}

TEST_CASE("account: the e-mail address is hidden until revealed or while streaming, and changes in three steps") {
  Page page("ana", "ACCOUNT");
  CHECK(!page.me.shows("ana@example.org"));
  page.me.click("Reveal");
  CHECK(page.me.shows("ana@example.org"));
  bool& is_streaming = page.me.app.state<prefs::StreamerMode>().streamer_mode;
  is_streaming = true;
  CHECK(!page.me.shows("@example.org"));
  is_streaming = false;

  page.me.click("Email: Edit");
  page.me.click("Send Verification Code");
  page.fill({"654321"});
  page.fill({"new@example.org", "ana"});
  CHECK(page.me.shows("Almost done"));
  CHECK(page.me.shows("new@example.org"));
}

TEST_CASE("account: a new password that was mistyped once isn't taken") {
  Page page("ana", "ACCOUNT");
  const std::string old_token = page.server.person("ana").token;
  page.me.click("Password: Edit");
  page.fill({"ana", "long enough", "long enuogh"});
  CHECK(page.server.person("ana").token == old_token);
}

TEST_CASE("account: the token of a new password is taken over") {
  Page page("ana", "ACCOUNT");
  const std::string old_token = page.me.app.state<app::Session>().token;
  page.me.click("Password: Edit");
  page.fill({"ana", "long enough", "long enough"});

  CHECK(page.me.app.state<app::Session>().token != old_token);
  CHECK(page.me.app.state<app::Session>().token == page.server.person("ana").token);
  CHECK(page.me.app.state<app::Session>().connection == app::Connection::Connected);
}

TEST_CASE(
    "account: who changes the password stays signed in, though the old login is refused before the answer comes") {
  Page page("ana", "ACCOUNT");
  page.me.click("Password: Edit");
  page.server.weather = [](const discord::testing::Seen& one) {
    using discord::testing::Fate;
    return one.method == "PATCH" && one.path == "/users/@me" ? Fate::LateAnswer : Fate::Fine;
  };
  page.fill({"ana", "new password", "new password"});
  SUBCASE("also of a page") {
    app::open_view(page.me.app, discord::testing::KITCHEN, discord::testing::RECIPES);
  }
  SUBCASE("and the client is reloaded meanwhile") {
    app::reload_account(page.me.app);
  }
  page.server.settle();
  page.server.release();
  page.server.settle();
  CHECK(page.me.app.state<app::Session>().wanted);
  CHECK(page.me.app.state<app::Session>().token == page.server.person("ana").token);
}

TEST_CASE("account: logging a device out asks for the password, and its place is hidden while streaming") {
  Page page("ana", "ACCOUNT");
  page.me.click("Logged-in Devices: Show");
  CHECK(page.me.shows("Lisbon"));
  page.me.app.state<prefs::StreamerMode>().streamer_mode = true;
  CHECK_FALSE(page.me.shows("Lisbon"));
  page.me.click("Android · Mobile: Log Out");
  page.me.click("Yes, Log Out");
  page.fill({"ana"});
  CHECK(page.me.shows("That device was logged out."));
  CHECK(!page.me.shows("Android"));
}

TEST_CASE("profiles: only what changed is sent, and a refusal keeps the draft") {
  Page page("ana", "PROFILES");
  page.me.click("Add your pronouns");
  page.me.type("she/her");
  page.server.fault("/users/@me/profile", {.status = 400, .method = "PATCH"});
  page.me.click("Save Changes");
  CHECK(page.me.shows("Couldn't save your profile"));

  page.me.click("Save Changes");
  CHECK(json::to_text(page.server.person("ana").documents["profile"]) == R"({"pronouns":"she/her"})");
  CHECK(page.me.shows("she/her"));
}

TEST_CASE("profiles: what another device has written meanwhile shows whenever the page opens") {
  Page page("ana", "PROFILES");
  for (const char* text : {"Bakes.", "Cooks."}) {
    page.me.key(Key::Escape);
    page.server.ask("ana", "PATCH", "/users/@me/profile", json::object({{"bio", text}}));
    page.me.app.later(app::wishes::OpenUserSettings{"PROFILES"});
    CHECK(page.me.shows(text));
  }
}

TEST_CASE("profiles: a picked picture becomes the avatar") {
  Page page("ana", "PROFILES");
  const auto file = data_folders::cache() / "me.png";
  files::replace(file, *imaging::encode_png(imaging::Picture(8, 8)));
  page.me.app.state<app::PresetFileChoice>().files = {file};
  page.server.fault("/users/@me", {.kind = discord::testing::Fault::Stall, .method = "PATCH"});
  page.me.click("Change Avatar");
  CHECK_FALSE(page.me.shows("Change Avatar"));  // it is on its way
  page.server.release();
  CHECK(page.me.shows("Profile saved."));
  CHECK(!page.me.app.store()->me->avatar.empty());
}

TEST_CASE("privacy: the data request names the ticked categories") {
  Page page("ana", "PRIVACY");
  page.me.click("Request Data");
  for (const char* category : {"Ads", "Messages", "Servers", "Activities"}) page.me.click(category);
  page.me.click("Request My Data");
  CHECK(page.server.seen("/users/@me/harvest").back().body == R"({"backends":["Accounts","Analytics","Zendesk"]})");
  CHECK(!page.me.shows("Submit Data Request"));
}

TEST_CASE("messaging: a blocked account is listed until it is unblocked") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(server.person("ben").id),
             json::object({{"type", 2}}));
  ana.app.later(app::wishes::OpenUserSettings{"MESSAGING"});
  CHECK(ana.shows("1 account"));
  ana.click("Unblock");
  CHECK(!ana.shows("1 account"));
  CHECK(server.person("ana").relationships.empty());
}

TEST_CASE("gifts: a code is checked and redeemed once; an unknown one is told") {
  Page page("ana", "GIFTS");
  page.me.click("Code");
  page.fill({"SO-U"});
  CHECK(page.me.shows("That code isn't valid."));
  page.me.click("Code");
  page.me.key(Key::End);
  page.fill({"P"});
  page.me.click("Redeem");
  CHECK(page.me.shows("Already redeemed"));
}

}
