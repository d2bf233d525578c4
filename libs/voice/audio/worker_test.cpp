/*
 * Drives an audio worker through unplugged, refusing and silent devices, through muting and the
 * microphone test, and checks which devices are open and which tones arrive. Most cases use a Desk
 * with fake devices: a case sets the devices or settings, calls run() for longer than the reaction
 * may take, then compares ids or the strength of a tone. take_heard() drops earlier sound before a
 * stretch is measured. The two cases with a sound server run the worker on a thread and poll,
 * since they can't step its time.
 */
#include "platform/sound_server_test.h"
#include "voice/audio/talkers_test.h"

using namespace voice;
using namespace voice::testing;
using audio_devices::List;
using audio_devices::Refusal;
using Ids = std::vector<std::string>;

namespace {

List built_in() {
  return {{{"a:speaker", "Speaker"}}, {{"a:mic", "Microphone"}}, "a:speaker", "a:mic"};
}

// The defaults stay with the built-in pair, so the headset is used only where a setting names it
// or a case changes the default.
List with_headset() {
  List list = built_in();
  list.speakers.push_back({"b:speaker", "Headset", 44100, 2});
  list.microphones.push_back({"b:mic", "Headset", 16000, 2});
  return list;
}

// With `listen_to_mic`, a tone at the speaker proves the whole way.
struct ActiveDesk : Desk {
  // The settings and the list are in place before the worker becomes active, so its first choice
  // of devices already follows them. A later controls.apply() replaces the settings as a whole,
  // and with them listen_to_mic.
  explicit ActiveDesk(List list, AudioSettings settings = {}) {
    settings.listen_to_mic = true;
    controls.apply(settings);
    devices.set_list(std::move(list));
    devices.say(tone(440));
    worker->set_active(true);
  }

  // The first 200 ms are thrown away, so that a change of devices just before doesn't count. The
  // limit of 0.28 lies a little under the 0.299 that a later case demands of an unbroken tone.
  bool hears_itself() {
    run(200ms);
    devices.take_heard();
    run(200ms);
    return strength_of(440, devices.take_heard()) > 0.28;
  }
};

}

TEST_CASE("devices open when the call needs them, stay open over a reconnect, and close at the end") {
  Desk desk;
  desk.run(100ms);
  CHECK(desk.devices.open_ids().empty());

  desk.worker->set_active(true);
  desk.run(100ms);
  // Becoming inactive is what a reconnect looks like to the worker: both devices must survive it.
  // Only stop() lets them go, and the pass after it returns false.
  desk.worker->set_active(false);
  desk.run(100ms);
  CHECK(desk.devices.open_ids().size() == 2);

  desk.worker->stop();
  CHECK_FALSE(desk.worker->pass(desk.now));
  CHECK(desk.devices.open_ids().empty());
}

TEST_CASE("a chosen headset is left for the default when unplugged, and taken again when it is back") {
  ActiveDesk desk(with_headset(), {.input_device = "b:mic", .output_device = "b:speaker"});
  CHECK(desk.hears_itself());
  CHECK(desk.devices.open_ids() == Ids{"b:mic", "b:speaker"});

  desk.devices.set_list(built_in());
  desk.run(300ms);
  CHECK(desk.hears_itself());

  desk.devices.set_list(with_headset());
  // Coming back may take longer than falling back, which had 300 ms: the worker gets a little over
  // a second to return to the chosen pair.
  desk.run(1100ms);
  CHECK(desk.devices.open_ids() == Ids{"b:mic", "b:speaker"});
}

TEST_CASE("the worker follows the settings and the system's default") {
  ActiveDesk desk(with_headset());
  desk.run(100ms);

  desk.devices.refuse("a:speaker", Refusal::Busy);  // would show if it were opened again
  desk.controls.apply({.input_device = "b:mic"});
  desk.run(100ms);
  CHECK(desk.devices.open_ids() == Ids{"a:speaker", "b:mic"});

  desk.devices.refuse("a:speaker", {});
  // The new settings name no input device, so the microphone goes back from b:mic to the default
  // a:mic while the speaker moves to the headset.
  desk.controls.apply({.output_device = "b:speaker"});
  desk.run(100ms);
  CHECK(desk.devices.open_ids() == Ids{"a:mic", "b:speaker"});

  List list = with_headset();
  // No setting names a microphone now, so the new default must be followed. The speaker stays,
  // since a setting names it.
  list.default_microphone = "b:mic";
  desk.devices.set_list(list);
  desk.run(1100ms);
  CHECK(desk.devices.open_ids() == Ids{"b:mic", "b:speaker"});
}

TEST_CASE("a chosen device that refuses gives way to the default for good") {
  ActiveDesk desk(with_headset(), {.input_device = "b:mic", .output_device = "b:speaker"});
  desk.devices.refuse("b:speaker", Refusal::Busy);
  desk.devices.refuse("b:mic", Refusal::Denied);
  // This stretch is for falling back and its sound is dropped. The 3 s after it are long enough to
  // contain several attempts at the headset, whose gaps would weaken the tone.
  desk.run(500ms);
  desk.devices.take_heard();

  desk.run(3s);
  const std::vector<float> heard = desk.devices.take_heard();
  CHECK(desk.devices.open_ids() == Ids{"a:mic", "a:speaker"});
  CHECK(strength_of(440, heard) > 0.299);  // no reopening every second
}

TEST_CASE("without a microphone the user listens, and it is tried until it works") {
  ActiveDesk desk(built_in());
  // doctest runs the case once for each subcase, with a new desk, and both ways must end in the
  // same state: speaker open, microphone closed and reported as lacking.
  SUBCASE("refused") {
    desk.devices.refuse("a:mic", Refusal::Denied);
    desk.run(10s);
  }
  SUBCASE("fallen silent") {
    desk.run(100ms);
    desk.devices.freeze("a:mic");
    desk.run(5100ms);
  }
  CHECK(desk.devices.open_ids() == Ids{"a:speaker"});
  CHECK(desk.controls.input_level_db == SILENT_DB);
  CHECK(desk.controls.lacks_microphone);
  desk.devices.take_heard();
  // 1000 Hz can't be confused with the 440 Hz at the microphone, so hearing it shows that the
  // call's own sound still plays.
  for (int i = 0; i < 3; ++i) desk.worker->play(block_of(tone(1000)));
  desk.run(100ms);
  CHECK(strength_of(1000, desk.devices.take_heard()) > 0.1);

  desk.devices.refuse("a:mic", {});
  desk.run(2s);
  CHECK(desk.hears_itself());
  CHECK_FALSE(desk.controls.lacks_microphone);
}

TEST_CASE("a call whose speaker never opens is given up after six seconds, with the reason") {
  List studio = built_in();
  studio.speakers[0].channels = 10;
  const struct {
    List list;
    std::optional<Refusal> refusal;
    std::string why;
  } cases[] = {
      {{}, {}, "No default audio output device is available"},
      {studio, {}, "Audio device format is unsupported; choose another device"},
      {built_in(), Refusal::Denied, "Could not open speaker device: system denied audio access"},
  };
  for (const auto& [list, refusal, why] : cases) {
    ActiveDesk desk(list);
    // An empty refusal refuses nothing, so the first two cases fail by their lists alone: no
    // speaker at all, and one with ten channels.
    desk.devices.refuse("a:speaker", refusal);
    // 5.9 s must not be enough and 6.1 s must be, which pins the limit to six seconds.
    desk.run(5900ms);
    CHECK_FALSE(desk.gave_up);
    desk.run(200ms);
    CHECK(desk.gave_up == why);
  }
}

TEST_CASE("a call that has had a speaker waits for one without end") {
  ActiveDesk desk(built_in());
  // The speaker has to open once here. Without that, the limit of six seconds from the case above
  // would end the call.
  desk.run(100ms);
  desk.devices.set_list({});
  desk.run(200s);
  CHECK_FALSE(desk.gave_up);

  desk.devices.set_list(with_headset());
  desk.run(5s);
  CHECK(desk.hears_itself());
}

TEST_CASE("the sound system may rest while one is alone or deafened, and is quick again at once") {
  Desk desk;
  desk.worker->set_active(true);
  desk.run(20s);

  // Quiet for 9 s changes nothing, and after 11 s only `hurried_then` is still hurried, so the
  // limit lies between. The devices stay open meanwhile, and 5 ms after the quiet ends both are
  // hurried again.
  const auto check = [&](auto be_quiet, const Ids& hurried_then) {
    const Ids both = desk.devices.open_ids();
    be_quiet(true);
    desk.run(9s);
    CHECK(desk.devices.hurried_ids() == both);
    desk.run(2s);
    CHECK(desk.devices.hurried_ids() == hurried_then);
    CHECK(desk.devices.open_ids() == both);
    be_quiet(false);
    desk.run(5ms);
    CHECK(desk.devices.hurried_ids() == both);
  };
  check([&](bool is_alone) { desk.worker->set_alone(is_alone); }, {});
  // Deafening lets only the speaker rest; the microphone stays hurried, unlike when one is alone.
  check([&](bool is_deafened) { desk.worker->set_muted(is_deafened, is_deafened); }, {"fake:microphone"});
}

TEST_CASE("the microphone test plays what passes the gate, and ends when nobody looks") {
  Desk desk(audio::Use::MicTest);
  const auto test = audio::start_mic_test(desk.worker);
  desk.controls.transmit = TransmitMode::KeyUp;  // ignored in a test
  desk.devices.say(tone(440, 0.1414f));
  desk.run(1500ms);
  // A sine with peak 0.1414 has an effective value of 0.1, and 20 * log10(0.1) is -20 dB.
  CHECK(test->level_db().value() == doctest::Approx(-20).epsilon(0.01));
  CHECK(strength_of(440, desk.devices.take_heard()) > 0.13);
  CHECK(desk.controls.input_level_db == SILENT_DB);

  // The gate now lies 10 dB above the tone, so nothing may pass.
  desk.controls.apply({.gate_threshold_db = -10});
  desk.run(500ms);
  desk.devices.take_heard();
  // level_db() was last asked before the 500 ms, so 1.9 s have gone by at the end of this run and
  // the test still lives. The next 200 ms make it 2.1 s, past the 2 s after which it ends.
  desk.run(1400ms);
  CHECK(strength_of(440, desk.devices.take_heard()) == 0);
  CHECK(desk.devices.open_ids().size() == 2);

  desk.run(200ms);
  CHECK_FALSE(test->level_db());
  CHECK(desk.devices.open_ids().empty());
}

TEST_CASE("a headset that only plays music is listened to, until that brings its microphone") {
  List list = built_in();
  list.microphones = {{.id = "a:speaker.monitor", .is_monitor = true, .is_headset = true}};
  list.default_microphone = "a:speaker.monitor";
  ActiveDesk desk(list);
  desk.run(100ms);
  CHECK(desk.devices.open_ids() == Ids{"a:speaker", "a:speaker.monitor"});
  // The default still names the monitor. A real microphone in the list is reason enough to leave
  // it.
  list.microphones.push_back({.id = "a:mic"});
  desk.devices.set_list(list);
  desk.run(300ms);
  CHECK(desk.devices.open_ids() == Ids{"a:mic", "a:speaker"});
}

TEST_CASE("monitors of speakers aren't offered as microphones") {
  FakeDevices devices(FakeDevices::Clock::Made);
  List list = built_in();
  list.microphones = {{.id = "a:speaker.monitor", .name = "Monitor", .is_monitor = true}};
  list.default_microphone = "a:speaker.monitor";
  devices.set_list(list);

  const AudioDeviceList offered = audio::list_devices(devices);
  CHECK(offered.inputs.empty());
  // The default is a monitor too, so it gets no name rather than that of something not offered.
  CHECK_FALSE(offered.default_input_name);
  CHECK(offered.outputs.at(0).id == "a:speaker");
  CHECK(offered.default_output_name == "Speaker");
}

TEST_CASE("where a sound server has no microphone, what the loudspeaker plays is not recorded") {
  sound_test::SoundServer server;
  const auto devices = audio_devices::system_devices();
  REQUIRE(devices->list().default_microphone == "pulse:fifo_output.monitor");
  Controls controls;
  audio::Worker worker(controls, *devices, audio::Use::Call);
  worker.set_active(true);
  std::thread thread([&] { worker.run(); });
  CHECK(sound_test::comes_true([&] { return controls.lacks_microphone.load(); }));
  CHECK(output_of("pactl list short source-outputs").empty());

  server.plug_in("room");
  server.shell("pactl load-module module-sine sink=room frequency=1000 >/dev/null");
  // The remapped source carries the sound of the room's monitor but isn't a monitor itself, so the
  // worker may take it as a microphone.
  server.shell("pactl load-module module-remap-source master=room.monitor source_name=headset >headset.module");
  CHECK(sound_test::comes_true([&] {
    const auto heard = worker.shared.captured.pop();
    return heard && strength_of(1000, *heard) > 0.1;
  }));
  CHECK_FALSE(controls.lacks_microphone);

  server.unplug("headset");  // the sound server then moves the recording to a monitor
  CHECK(sound_test::comes_true([&] { return controls.lacks_microphone.load(); }));
  CHECK(output_of("pactl list short source-outputs").empty());

  // run() goes on until stop(), so join() would wait forever without it. A std::thread destroyed
  // before join() ends the program.
  worker.stop();
  thread.join();
}

TEST_CASE("with a real sound server the worker finds its way back to a headset that was unplugged") {
  sound_test::SoundServer server;
  server.plug_in("headset", 44100);
  const auto devices = audio_devices::system_devices();
  Controls controls;
  // The microphone is the monitor of the chosen speaker, so whatever the worker plays there comes
  // back as captured sound.
  controls.apply({.input_device = "pulse:headset.monitor", .output_device = "pulse:headset"});
  audio::Worker worker(controls, *devices, audio::Use::Call);
  worker.set_active(true);
  std::thread thread([&] { worker.run(); });

  const auto comes_back_through_headset = [&] {
    // Blocks captured before the call could still hold the tone and prove nothing. The loop below
    // keeps two blocks waiting, so that the tone doesn't break off between polls.
    worker.shared.captured.clear();
    return sound_test::comes_true([&] {
      while (worker.shared.mixed.size() < 2) worker.play(block_of(tone(1000)));
      const auto heard = worker.shared.captured.pop();
      return heard && strength_of(1000, *heard) > 0.25;
    });
  };
  const auto plays_on = [](const char* sink) {
    // The second column of sink-inputs is the number of the sink a stream plays on. Comparing the
    // whole output also demands that there is just one stream. The doubled braces are fmt's way to
    // write single ones for awk.
    return sound_test::comes_true([&] {
      const std::string number = output_of(fmt::format("pactl list short sinks | awk '/{}/ {{print $1}}'", sink));
      return output_of("pactl list short sink-inputs | cut -f2") == number;
    });
  };
  CHECK(comes_back_through_headset());

  server.unplug("headset");
  CHECK(plays_on("fifo_output"));
  // The headset was plugged in with 44100 Hz, so a stream at 48000 Hz shows that the worker opened
  // a new one.
  CHECK(sound_test::comes_true([] { return output_of("pactl list short sink-inputs").contains("48000Hz"); }));
  server.plug_in("headset");
  CHECK(plays_on("headset"));
  CHECK(comes_back_through_headset());

  worker.stop();
  thread.join();
}
