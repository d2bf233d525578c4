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

TEST_CASE("sound goes to the chosen speaker, and to the default one when that is gone") {
  SoundServer server;
  server.plug_in("headset");
  server.shell("pactl set-default-sink fifo_output");
  const auto plays_on = [&](const char* sink) {
    const auto output = sound_output::open(48000, 1, "Test", "pulse:headset");
    REQUIRE(output);
    server.shell(fmt::format(
        "[ $(pactl list short sink-inputs | tail -1 | cut -f2) = $(pactl list short sinks | grep {} | cut -f1) ]",
        sink));
  };
  plays_on("headset");
  server.unplug("headset");
  plays_on("fifo_output");
}
