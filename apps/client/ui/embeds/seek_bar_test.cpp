#include <doctest/doctest.h>

#include "toolkit/testing.h"
#include "ui/embeds/seek_bar.h"

namespace ui::embeds {

TEST_CASE("a seek bar goes where it is clicked and five seconds with an arrow key; Enter leaves it alone") {
  toolkit::testing::Harness screen;
  const player::Status status{.duration = player::Seconds(100), .position = player::Seconds(50)};
  std::optional<float> wanted;
  const auto frames = [&] {
    screen.frames(2, [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        const SeekBar bar{.id = Id::of("seek"), .left = 100, .right = 300, .middle = 50};
        if (const auto to = draw_seek_bar(ui, bar, status)) wanted = to;
      });
    });
  };
  frames();
  for (const Key key : {Key::Tab, Key::Enter}) {
    screen.key(key);
    frames();
  }
  CHECK_FALSE(wanted);

  screen.key(Key::ArrowRight);
  frames();
  CHECK(wanted.value_or(0) == doctest::Approx(0.55));

  screen.move({150, 50});
  screen.press();
  frames();
  screen.release();
  frames();
  CHECK(wanted == 0.25f);
}

}
