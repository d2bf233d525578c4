#include <doctest/doctest.h>

#include "platform/clipboard.h"
#include "ui/composer/composer_test.h"
#include "ui/composer/uploads.h"

namespace ui::composer {

TEST_CASE_FIXTURE(Fixture, "a pasted picture is attached, also after a click elsewhere") {
  SUBCASE("with the keyboard") {}
  SUBCASE("without") {
    client.screen.move({400, 100});
    client.screen.press();
    frames();
    client.screen.release();
    frames(2);
    REQUIRE_FALSE(client.screen.ctx().focused());
  }
  clipboard::pasted().png = "a picture";
  client.screen.paste("");
  frames(2);
  CHECK(shows("image.png"));
  CHECK(waiting_uploads(client.app, channel).size() == 1);
}

}
