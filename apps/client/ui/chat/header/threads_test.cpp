#include <doctest/doctest.h>

#include "app/navigation.h"
#include "store/channels.h"
#include "testing/demo_account.h"
#include "testing/signed_in.h"

TEST_CASE("threads popout: an archived thread doesn't count as active") {
  testing::Server server;
  testing::SignedIn me{server, testing::DEMO};
  REQUIRE(store::threads_of(me.app.store(), *app::place(me.app).channel).size() == 1);
  me.click("Threads");
  CHECK(me.shows("There are no active threads."));
}
