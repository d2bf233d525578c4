/*
 * Takes an optional result through its states: not there yet, which isn't an error, then a value,
 * then an error.
 */
#include <doctest/doctest.h>

#include "base/loaded.h"

TEST_CASE("an answer is on its way, here, or failed") {
  std::optional<Result<int>> answer;
  CHECK(!base::loaded(answer));
  CHECK(base::loaded(answer).error == nullptr);
  answer = 7;
  CHECK(*base::loaded(answer) == 7);
  answer = std::unexpected(base::Error{"gone"});
  CHECK(!base::loaded(answer));
  CHECK(base::loaded(answer).error->text == "gone");
}
