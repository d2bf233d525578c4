#include <string_view>
#include <vector>

#include <doctest/doctest.h>

#include "platform/sound_output.h"
#include "platform/sound_server_test.h"

using namespace sound_test;

TEST_CASE("what is written reaches the loudspeaker, and a server that has gone is an error") {
  constexpr int RATE = 48000;
  SoundServer server;
  const auto output = sound_output::open(RATE, 1, "Test");
  REQUIRE_MESSAGE(output, output.error().text);

  const std::vector<float> tone(RATE / 4, 0.25f);
  CHECK((*output)->write(tone));
  const std::string_view some_of_it(reinterpret_cast<const char*>(tone.data()), 400);
  CHECK(comes_true([&] { return server.heard().contains(some_of_it); }));

  server.stop();
  CHECK_FALSE((*output)->write(tone));
}
