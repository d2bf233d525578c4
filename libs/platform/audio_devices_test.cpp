#include <algorithm>
#include <atomic>

#include "platform/audio_devices.h"
#include "platform/sound_server_test.h"

using namespace audio_devices;
using namespace sound_test;

namespace {

std::optional<Device> find(const std::vector<Device>& devices, const std::string& id) {
  const auto found = std::ranges::find(devices, id, &Device::id);
  return found == devices.end() ? std::nullopt : std::optional(*found);
}

}

TEST_CASE("the list of devices follows what is plugged in and out") {
  SoundServer server;
  const auto devices = system_devices();
  CHECK(devices->list().speakers.size() == 1);

  server.plug_in("headset", 44100);
  server.shell("pactl set-default-sink headset");
  REQUIRE(comes_true([&] { return devices->list().default_speaker == "pulse:headset"; }));
  const Device headset = find(devices->list().speakers, "pulse:headset").value();
  CHECK(headset.rate == 44100);
  CHECK(headset.channels == 2);
  CHECK(find(devices->list().microphones, "pulse:headset.monitor").value().is_monitor);

  server.unplug("headset");
  CHECK(comes_true([&] { return !find(devices->list().speakers, headset.id); }));
  const auto refused = devices->open_speaker(headset, Delay::Short, [](std::span<float>) {}, [](const char*) {});
  REQUIRE_FALSE(refused);
  CHECK(refused.error() == Refusal::Gone);
}

TEST_CASE("a microphone hears what a speaker plays; both fail with their server, and a new server is found") {
  SoundServer server;
  server.plug_in("room");
  const auto devices = system_devices();
  const List list = devices->list();
  std::atomic<bool> has_heard = false;
  std::atomic<int> failures = 0;

  const auto speaker = devices->open_speaker(
      find(list.speakers, "pulse:room").value(), Delay::Short,
      [](std::span<float> samples) { std::ranges::fill(samples, 0.25f); }, [&](const char*) { ++failures; });
  const auto microphone = devices->open_microphone(
      find(list.microphones, "pulse:room.monitor").value(), Delay::Short,
      [&](std::span<const float> samples) { has_heard = has_heard || samples.back() == doctest::Approx(0.25); },
      [&](const char*) { ++failures; });
  REQUIRE((speaker && microphone));
  CHECK(comes_true([&] { return has_heard.load(); }));
  CHECK(failures == 0);

  server.stop();
  CHECK(comes_true([&] { return failures == 2; }));
  CHECK(devices->list().speakers.empty());
  server.start();
  CHECK(devices->list().speakers.size() == 1);
}
