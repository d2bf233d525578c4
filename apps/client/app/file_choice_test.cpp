#include <doctest/doctest.h>

#include "app/file_choice.h"
#include "platform/testing/file_portal.h"
#include "testing/signed_in.h"
#include "ui/composer/uploads.h"

namespace {

using namespace discord::testing;

struct Desk {
  bool shows(size_t dialogs) {
    return server.until([&] { return desktop.dialogs().size() == dialogs; });
  }
  bool is_closed(size_t dialog) {
    return server.until([&] { return desktop.dialogs().at(dialog).is_closed; });
  }

  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  file_dialog::testing::Portal desktop;  // a client that begins takes the bus away
};

}

TEST_CASE_FIXTURE(Desk, "a second file dialog takes the place of the first, and closes with the account") {
  for (int i = 0; i < 2; ++i) ui::composer::choose_files(ana.app, GENERAL);
  REQUIRE(shows(2));
  CHECK(is_closed(0));
  desktop.answer(1, "/proc/version");
  CHECK(server.until([&] { return ui::composer::has_uploads(ana.app, GENERAL); }));

  ui::composer::choose_files(ana.app, GENERAL);
  REQUIRE(shows(3));
  ana.app.end(app::Lives::Account);
  CHECK(is_closed(2));
}
