#include <doctest/doctest.h>

#include "platform/sound_server_test.h"
#include "voice/audio/devices.h"
#include "voice/audio/shared.h"

using namespace voice::audio;

// The desktop switches Bluetooth headphones to the poor sound of calls for each recording that is marked so.
TEST_CASE("a microphone that the user has chosen leaves Bluetooth headphones their good sound") {
  sound_test::SoundServer server;
  server.plug_in("room");
  const auto plug_in_microphone = [&](const char* name) {
    server.shell(fmt::format("pactl load-module module-remap-source master=room.monitor source_name={} >made", name));
  };
  plug_in_microphone("desk");
  plug_in_microphone("bluez_input.headset");
  server.shell("pactl set-default-source desk");
  const auto devices = audio_devices::system_devices();
  Shared shared;
  const auto is_marked_as_call = [&](DeviceWish wish) {
    const auto microphone = open_microphone(*devices, wish, Delay::Short, shared);
    REQUIRE(microphone);
    server.shell("pactl list source-outputs >recordings");
    return files::read(server.folder / "recordings").value().contains("media.role = \"phone\"");
  };
  CHECK_FALSE(is_marked_as_call("pulse:desk"));
  CHECK(is_marked_as_call("pulse:bluez_input.headset"));
  CHECK(is_marked_as_call({}));
}
