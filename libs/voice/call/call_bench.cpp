/*
 * Measures what a user would notice of the engine: the delay from mouth to ear, the processor
 * time, the time to join, and the damage done by rekeys. Members join rooms on a VoiceServer, with
 * fake devices except in the case that goes through the sound server, and Tapes of what was said
 * and heard are compared for the delay. The allowed figures are only printed beside the results; a
 * case fails when a member doesn't connect or isn't heard, not when it is slow.
 */
#include <deque>
#include <filesystem>
#include <fstream>

#include "platform/sound_server_test.h"
#include "voice/call/timing_test.h"
#include "voice/session/engine.h"

using namespace voice;
using namespace voice::testing;

namespace {

constexpr AudioSettings ALL_PROCESSING{
    .voice_isolation = true, .echo_cancellation = true, .automatic_gain_control = true};
constexpr int JOINS = 10;
constexpr auto TALK = 1800ms;

// Clocks that start together would tick together.
void shift_phase(int round) {
  // Rounds 0, 1 and 2 give 0, 7.3 and 14.6 ms before the remainder, which keeps each wait shorter
  // than one tick.
  std::this_thread::sleep_for(round * 7300us % TICK);
}

void print_delays(const char* what, const std::vector<double>& delays, int wanted) {
  fmt::print("mouth to ear, {:26} median {:3.0f} ms ({} allowed), worst {:3.0f}\n", what, percentile(delays, 50),
             wanted, percentile(delays, 100));
}

// All joins at once, each in a room of its own.
std::vector<double> mouth_to_ear(TransmitMode mode, const AudioSettings& settings) {
  VoiceServer server;
  // The tapes come before the members, so they outlive the devices that were given a signal
  // recorded on them.
  Tape said[JOINS], heard[JOINS];
  // A deque keeps references to its elements valid when it grows at the end; a vector would not.
  std::deque<Member> speakers, listeners;
  for (int round = 0; round < JOINS; ++round) {
    Member& ana = speakers.emplace_back(server, 1);
    shift_phase(round);
    Member& ben = listeners.emplace_back(server, 2);
    ana.controls.apply(settings);
    ana.controls.transmit = mode;
    ana.devices.say(said[round].recording(speech));
    ben.devices.say({});
    ana.join(Member::SERVER + round);
    // The factor 3 makes the gap between the two joins differ from the one between the two
    // members' making, so the rounds meet different phases.
    shift_phase(3 * round);
    ben.join(Member::SERVER + round);
  }
  // One loop collects for all listeners during 3.6 s, since all rooms talk at the same time.
  poll_for(2 * TALK, [&] {
    for (int round = 0; round < JOINS; ++round) heard[round].listen_to(listeners[round].devices);
  });
  std::vector<double> delays;
  for (int round = 0; round < JOINS; ++round) delays.push_back(heard[round].delay_after(said[round]));
  return delays;
}

// Processor time of all threads of this process whose names begin like that.
double processor_seconds(std::string_view name) {
  double sum = 0;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::string its_name;
    // The first number in schedstat is the thread's time on a processor in nanoseconds. A thread
    // may end between the listing and the reading; the file then doesn't open, and the zero stays.
    double nanoseconds = 0;
    std::ifstream(thread.path() / "comm") >> its_name;
    std::ifstream(thread.path() / "schedstat") >> nanoseconds;
    if (its_name.starts_with(name)) sum += nanoseconds / 1e9;
  }
  return sum;
}

bool is_loud(float sample) {
  return std::abs(sample) > 0.05f;
}

}

TEST_CASE_FIXTURE(Prepared, "bench: engine: mouth to ear") {
  print_delays("key held", mouth_to_ear(TransmitMode::KeyHeld, {}), 150);
  print_delays("voice activity", mouth_to_ear(TransmitMode::VoiceActivity, {}), 170);
  print_delays("key held, all processing", mouth_to_ear(TransmitMode::KeyHeld, ALL_PROCESSING), 165);
}

// Mouth and ear are recorded alike, so the recording's own delay cancels out.
TEST_CASE_FIXTURE(Prepared, "bench: engine: mouth to ear through the sound server") {
  sound_test::SoundServer sound;
  for (const char* sink : {"mouth", "ear", "nowhere"}) sound.plug_in(sink);
  const auto probe = audio_devices::system_devices();
  const auto record = [&](std::string id, Tape& tape) {
    return probe
        ->open_microphone(
            {.id = id}, audio_devices::Delay::Short, [&](auto piece) { tape.add(piece); }, [](auto) {})
        .value();
  };
  // Counts across calls of `speak`, so that the speech goes on without a jump from one piece to
  // the next. It is declared before `mouth`, whose callback uses it.
  size_t spoken = 0;
  const auto speak = [&](std::span<float> piece) {
    for (float& sample : piece) sample = speech(double(spoken++) / SAMPLE_RATE);
  };
  const auto mouth =
      probe->open_speaker({.id = "pulse:mouth"}, audio_devices::Delay::Short, speak, [](auto) {}).value();

  VoiceServer server;
  Member ana(server, 1), ben(server, 2);
  // Ana doesn't play into the ear and Ben doesn't record the mouth, so speech gets from one to the
  // other only through the call.
  ana.controls.apply({.input_device = "pulse:mouth.monitor", .output_device = "pulse:nowhere"});
  ben.controls.apply({.input_device = "pulse:nowhere.monitor", .output_device = "pulse:ear"});
  ana.controls.transmit = TransmitMode::KeyHeld;
  const auto anas_devices = audio_devices::system_devices(), bens_devices = audio_devices::system_devices();
  const auto anas_engine = make_engine(ana.controls, *anas_devices, ana.sources);
  const auto bens_engine = make_engine(ben.controls, *bens_devices, ben.sources);

  std::vector<double> delays;
  for (int round = 0; round < JOINS; ++round) {
    // The recordings write into these tapes from callbacks, so they are declared after them and
    // end first.
    Tape said, heard;
    const auto recordings = std::pair{record("pulse:mouth.monitor", said), record("pulse:ear.monitor", heard)};
    ana.call = anas_engine->make_call({}, [] {});
    ben.call = bens_engine->make_call({}, [] {});
    ana.join(Member::SERVER + round);
    shift_phase(round);
    ben.join(Member::SERVER + round);
    std::this_thread::sleep_for(TALK);
    delays.push_back(heard.delay_after(said));
    ana.leave();
    ben.leave();
  }
  print_delays("key held, libpulse", delays, 175);
}

// Everybody speaks all the time, so all engines do the same work. The sound system's thread is not in it.
TEST_CASE_FIXTURE(Prepared, "bench: engine: share of the processor") {
  constexpr auto SPAN = 5s;
  for (const auto& [count, settings, wanted] :
       {std::tuple{2, AudioSettings{}, 2.5}, {2, ALL_PROCESSING, 5.5}, {25, AudioSettings{}, 10.}}) {
    VoiceServer server;
    std::deque<Member> members;
    for (int user = 1; user <= count; ++user) {
      Member& member = members.emplace_back(server, user);
      member.controls.apply(settings);
      member.controls.transmit = TransmitMode::KeyHeld;
      // Each user is 0.7 s further on in the speech than the one before, so they don't all say the
      // same at once. `user` is copied, since the signal is used after this turn of the loop.
      member.devices.say([user](double time) { return speech(time + 0.7 * user); });
      member.join();
    }
    for (Member& member : members) REQUIRE(member.events.connects());
    // Leaves the cost of joining out of the measured span.
    std::this_thread::sleep_for(1s);
    const double before = processor_seconds("talverno-voice");
    std::this_thread::sleep_for(SPAN);
    // The engines share this process, so the sum is divided by the members: 2 of them using 0.5 s
    // in a span of 5 s give 100 * 0.5 / 5 / 2 = 5 %.
    fmt::print("{:2} speakers, {:15} {:.1f} % of a core ({} allowed)\n", count,
               settings.voice_isolation ? "all processing:" : "no processing:",
               100 * (processor_seconds("talverno-voice") - before) / SPAN.count() / count, wanted);
  }
}

TEST_CASE_FIXTURE(Prepared, "bench: engine: joining") {
  constexpr uint64_t ROUNDS = 20, STREAMS = 1000;
  std::vector<double> alone, connected, first_sound, first_picture;
  VoiceServer server;
  for (uint64_t round = 0; round < ROUNDS; ++round) {
    Member ana(server, 1, {.screen = {1280, 720, 30}}), ben(server, 2);
    const auto is_connected = [](Member& member) { return [&] { return !member.events.all<Connected>().empty(); }; };

    Time start = Time::clock::now();
    ana.join(Member::SERVER + round);
    const Events sent;
    // Two numbers are set aside per round, so no stream id comes twice on the same server.
    const auto stream = ana.go_live(STREAMS + 2 * round, sent);
    alone.push_back(milliseconds_until(start, is_connected(ana)));
    REQUIRE(sent.connects());

    shift_phase(round);
    // Both of Ben's times count from here, so the first sound includes his connecting.
    start = Time::clock::now();
    ben.join(Member::SERVER + round);
    connected.push_back(milliseconds_until(start, is_connected(ben)));
    first_sound.push_back(
        milliseconds_until(start, [&] { return std::ranges::any_of(ben.devices.take_heard(), is_loud); }));

    start = Time::clock::now();
    const auto view = ben.watch(STREAMS + 2 * round, Events());
    first_picture.push_back(milliseconds_until(start, [&] { return view->latest().has_value(); }));
  }
  for (const auto& [what, times, wanted] : {std::tuple{"connected beside a peer", connected, 150},
                                            {"first sound", first_sound, 400},
                                            {"connected alone", alone, 600},
                                            {"first picture of a stream", first_picture, 500}})
    fmt::print("join, {:26} median {:3.0f} ms ({} allowed), worst {:3.0f}\n", what, percentile(times, 50), wanted,
               percentile(times, 100));
}

// All fifty make their commits on this one machine.
TEST_CASE_FIXTURE(Prepared, "bench: engine: the fiftieth member joins while one speaks") {
  VoiceServer server;
  std::deque<Member> members;
  for (UserId user = 1; user <= 50; ++user) {
    Member& member = members.emplace_back(server, user);
    // User 1 is left with the voice a member has by itself, and is the only one to be heard.
    if (user > 1) member.devices.say({});
    if (user < 50) member.join();
  }
  Member &speaker = members[0], &listener = members[1], &last = members.back();
  // The last member hasn't joined yet. The inner parentheses are needed because doctest can't take
  // apart an expression with ||.
  for (Member& member : members) REQUIRE((&member == &last || member.events.connects()));
  REQUIRE(listener.hears({speaker.voice()}));
  std::this_thread::sleep_for(1s);
  listener.devices.take_heard();

  std::vector<double> rekeys;
  // Five joins and five departures make ten rekeys. The printed times are read after the joins,
  // while the sound is judged over the whole stretch.
  for (int round = 0; round < 5; ++round) {
    join_all(last);
    std::this_thread::sleep_for(500ms);
    rekeys.push_back(milliseconds(server.counts().last_rekey));
    last.leave();
    std::this_thread::sleep_for(500ms);
  }
  const std::vector<float> heard = listener.devices.take_heard();
  int weak_blocks = 0;
  // Only whole blocks are judged, and one counts as damaged when the speaker's tone in it is
  // weaker than 0.1.
  for (size_t at = 0; at + BLOCK_SAMPLES <= heard.size(); at += BLOCK_SAMPLES)
    weak_blocks += strength_of(speaker.voice(), std::span(heard).subspan(at, BLOCK_SAMPLES)) < 0.1f;
  fmt::print(
      "50 connections: a rekey takes {:.0f} ms (150 allowed), worst {:.0f}; ten of them damage {} blocks of sound\n",
      percentile(rekeys, 50), percentile(rekeys, 100), weak_blocks);
}
