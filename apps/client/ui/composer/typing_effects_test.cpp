#include <doctest/doctest.h>

#include "ui/composer/typing_effects.h"

namespace ui::composer::typing_effects {

TEST_CASE("only what was typed just now moves") {
  const prefs::Typing pop{.typing_animation = prefs::TypingAnimation::Pop};
  History history;
  history.update("cat", 1);
  CHECK(history.changed_at == 0);
  history.update("cut", 5);
  CHECK(history.change_end == 2);
  CHECK(history.appeared[1] == 5);
  CHECK(history.appeared[2] < 0);

  CHECK(motion_of(pop, history, 1, 5).scale == doctest::Approx(0.35f));
  CHECK(motion_of(pop, history, 1, 5).opacity == 0);
  CHECK(motion_of(pop, history, 1, 5.14).scale == doctest::Approx(1.0975f));
  CHECK(motion_of(pop, history, 2, 5).scale == 1);
  CHECK(motion_of(pop, history, 1, 5.3).scale == 1);
  history.update("", 6);
  CHECK(history.appeared.empty());
}

}
