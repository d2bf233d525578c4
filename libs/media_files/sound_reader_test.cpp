#include <doctest/doctest.h>

#include "base/carried.h"
#include "media_files/sound_reader.h"

extern "C" const base::CarriedFile carried_demo_flower_mp4, carried_demo_animation_0_mp4;

using namespace media_files;
using namespace std::chrono_literals;

TEST_CASE("a sound comes in pieces that follow each other, in the form asked for, from any place on") {
  constexpr SoundForm FORM{.rate = 16'000, .channels = 1};
  const auto sound = open_sound(carried_demo_flower_mp4.text(), FORM);
  REQUIRE(sound);
  const auto length = [](const SoundPiece& piece) {
    return std::chrono::microseconds(int64_t(piece.samples.size()) * 1'000'000 / FORM.rate);
  };
  std::optional<std::chrono::microseconds> end;
  for (auto piece = (*sound)->next(); piece && *piece; piece = (*sound)->next()) {
    if (end) CHECK(std::chrono::abs((*piece)->time - *end) < 2ms);
    end = (*piece)->time + length(**piece);
  }
  REQUIRE(end);
  CHECK(std::chrono::abs(*end - 12s) < 100ms);

  REQUIRE((*sound)->seek(5s));
  const auto piece = (*sound)->next();
  REQUIRE((piece && *piece));
  CHECK((*piece)->time <= 5s);
  CHECK((*piece)->time > 4900ms);
}

TEST_CASE("what has no sound is refused") {
  CHECK_FALSE(open_sound(carried_demo_animation_0_mp4.text(), {}));
  CHECK_FALSE(open_sound("hello", {}));
}
