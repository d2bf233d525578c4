/*
 * Opens pictures in the viewer for a signed-in client. It checks where they stand, and which
 * addresses are requested before and after a click.
 */
#include <algorithm>
#include <cmath>

#include <doctest/doctest.h>

#include "testing/signed_in.h"
#include "ui/media_viewer/media_viewer.h"

namespace ui::media_viewer {

TEST_CASE("a picture of any size stands in the middle of the window, and fits into it") {
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
  const Rect window = ana.app.ctx().screen_rect();
  // One is narrower than its links, one is too large both ways, and one is too high but very
  // narrow.
  for (const Vec2 size : {Vec2{60, 40}, Vec2{4000, 3000}, Vec2{40, 3000}}) {
    CAPTURE(size.x);
    open(ana.app, {.address = "https://pictures.test/a.png", .link = "a picture", .size = size});
    server.settle();
    const Rect picture = ana.screen.find("a picture")->rect;
    CHECK(std::abs(picture.center().x - window.center().x) <= 1);
    CHECK(window.contains(picture));
  }
}

TEST_CASE("a long screenshot is zoomed into in its own size, and meanwhile as the copy that is there") {
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
  const std::string copy = "https://pictures.test/a.png?height=1000", original = "https://pictures.test/a.png";
  ana.screen.serve(copy, {135, 1000});
  // The copy has an eighth of the original's size, so it is clear which of the two is meant.
  open(ana.app, {.address = copy, .original = original, .link = "a picture", .size = {1080, 8000}});
  server.settle();
  // While the picture is fitted, the copy must do.
  CHECK_FALSE(std::ranges::count(ana.screen.image_requests(), original));
  ana.click("a picture");
  CHECK(std::ranges::count(ana.screen.image_requests(), original));
  // After the click the copy is the preview, so it must still be asked for.
  CHECK(std::ranges::count(ana.screen.image_requests(), copy));
}

}
