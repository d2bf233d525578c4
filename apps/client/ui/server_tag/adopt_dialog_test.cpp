/*
 * Plays the adoption of a tag from ben's client: a slow answer, a refusal, and a tag that vanishes
 * during the offer. The fixture opens the dialog, so each case starts with the offer on screen.
 */
#include <doctest/doctest.h>

#include "testing/clicks.h"
#include "ui/server_tag/adopt_dialog.h"

namespace {

using namespace discord::testing;

struct Offer {
  Offer() {
    click_last(ben, "Kitchen Table");
    ben.click("Server Tag");
  }
  // Settles first, so that changes still on their way count. "Edit Profile" stands for the whole
  // dialog.
  bool is_open() {
    server.settle();
    return ben.screen.find("Edit Profile");
  }
  bool is_worn() { return ui::server_tag::wears_tag_of(ben.app.store(), KITCHEN); }

  // Must stay above ben, whose construction uses it.
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
};

TEST_CASE_FIXTURE(Offer, "adopting a tag: the dialog stays until the server has answered") {
  // Holds the answer back until release().
  server.fault("/users/@me/clan", {.kind = Fault::Stall});
  ben.click("Adopt Tag");
  CHECK(is_open());

  server.release();

  CHECK_FALSE(is_open());
  CHECK(is_worn());
}

TEST_CASE_FIXTURE(Offer, "adopting a tag: a refusal is told") {
  server.fault("/users/@me/clan", {.status = 403, .code = 50013});
  ben.click("Adopt Tag");

  CHECK(ben.shows("Couldn't change your server tag"));
  CHECK_FALSE(is_worn());
}

TEST_CASE_FIXTURE(Offer, "adopting a tag: the offer ends with the tag") {
  REQUIRE(is_open());

  server.ask("ana", "PATCH", "/guilds/100/profile", json::object({{"tag", nullptr}}));

  CHECK_FALSE(is_open());
  click_last(ben, "Kitchen Table");
  CHECK_FALSE(ben.shows("Server Tag"));
}

}
