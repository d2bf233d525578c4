#include <doctest/doctest.h>

#include "platform/capture/testing/x11_desktop.h"
#include "platform/clipboard.h"
#include "ui/composer/composer_test.h"
#include "ui/composer/uploads.h"

namespace ui::composer {

TEST_CASE_FIXTURE(Fixture, "a pasted picture is attached, also after a click elsewhere") {
  const capture::testing::X11Desktop desktop{{64, 64}};
  REQUIRE(clipboard::copy_picture("a picture"));
  SUBCASE("with the keyboard") {}
  SUBCASE("without") {
    client.screen.move({400, 100});
    client.screen.press();
    frames();
    client.screen.release();
    frames(2);
    REQUIRE_FALSE(client.screen.ctx().focused());
  }
  client.screen.paste("");
  frames(2);
  CHECK(shows("image.png"));
  CHECK(waiting_uploads(client.app, channel).size() == 1);
}

}
