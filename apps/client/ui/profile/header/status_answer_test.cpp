#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "testing/signed_in.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/status_answer.h"

namespace {

TEST_CASE("an answer to a status closes the full profile, and its quote stands before what was written") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto ben = server.person("ben").id;
  app::message_user(ana.app, ben);
  server.settle();
  ana.type("how");
  ui::profile::open_full_profile(ana.app, {.id = ben, .username = "ben"});
  REQUIRE(ana.shows("Activity"));

  ui::profile::quote_status_in_dm(ana.app, ben, "baking");
  server.settle();
  CHECK_FALSE(ana.screen.find("Activity"));
  ana.type(" long?");
  CHECK(app::draft(ana.app, *app::place(ana.app).channel).text ==
        "> -# *Replied to ben's status*\n> baking\nhow long?");
}

}
