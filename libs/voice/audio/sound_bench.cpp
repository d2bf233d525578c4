/*
 * Prints what sound in a call costs and how late it arrives, without setting limits. measure_call
 * runs a worker on its own thread in real time and adds its processor time to that of the track.
 * The bad weather bench plays a known signal between two talkers on a made clock, and listen finds
 * its delays and gaps in what was heard. The last bench drives a MicProcessor alone and finds its
 * delay by comparing output with input.
 */
#include <ctime>

#include <fmt/format.h>

#include "voice/audio/talkers_test.h"

using namespace voice;
using namespace voice::testing;

namespace {

constexpr AudioSettings ALL_PROCESSING{
    .voice_isolation = true, .echo_cancellation = true, .automatic_gain_control = true};

// Counts only the calling thread, and not while it sleeps, so each thread has to read its own
// time.
double thread_seconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// Everybody speaks all the time. On the real clock, so that waking and cold caches are paid for. The sound system's
// thread, sockets and encryption are not in it.
void measure_call(uint32_t others, const AudioSettings& settings, const char* what) {
  constexpr uint16_t TICKS = 500;
  audio::Encoder encoder = audio::Encoder::for_voice().value();
  std::vector<std::string> packets;
  // Encoded beforehand, so that the others' encoders do not count as work of this call.
  for (size_t i = 0; i < TICKS; ++i) packets.push_back(encoder.encode(block_of(speech, i)).value());

  Controls controls;
  controls.apply(settings);
  controls.transmit = TransmitMode::KeyHeld;
  FakeDevices devices;
  devices.say([](double time) { return speech(time + 1) + tone(200, 0.01f)(time); });
  audio::Worker worker(controls, devices, audio::Use::Call);
  double worker_seconds = 0;
  // The worker's time is read as its thread's last act. The join below must come before
  // worker_seconds is used.
  std::thread thread([&] { worker.run(), worker_seconds = thread_seconds(); });

  LinePair pair;
  VoiceTrack track(worker, [] { return CallSettings{}; }, pair.a.user);
  pair.a.add(track);
  pair.a.set_flow(Flow::Flowing);
  for (uint32_t other = 10; other < 10 + others; ++other) pair.a.receive(Peer{.user = other, .audio_ssrc = other});

  const double before = thread_seconds();
  Time due = std::chrono::steady_clock::now();
  for (uint16_t tick = 0; tick < TICKS; ++tick) {
    // Each deadline builds on the one before, not on the time of waking, so that delays do not add
    // up.
    std::this_thread::sleep_until(due += TICK);
    for (uint32_t other = 10; other < 10 + others; ++other)
      pair.a.receive(
          Rtp{.type = RTP_OPUS, .sequence = tick, .ssrc = other, .payload = packets[(tick + 7 * other) % TICKS]});
    track.tick(pair.a, std::chrono::steady_clock::now());
  }
  const double track_seconds = thread_seconds() - before;
  worker.stop();
  thread.join();

  // 500 ticks of 20 ms are 10 s, so 0.35 s of work is 3.5 %.
  const double percent = 100 / (TICKS * 0.02);
  fmt::print("{:2} speakers, {:15} {:5.2f} % of a core (track {:.2f}, worker {:.2f}), {} late ticks\n", others + 1,
             what, (track_seconds + worker_seconds) * percent, track_seconds * percent, worker_seconds * percent,
             worker.shared.health.late_ticks.load());
}

// A hum that never stops, and at each full second a beep of 60 ms.
float hum_and_beeps(double time) {
  return tone(200, 0.05f)(time) + (std::fmod(time, 1) < 0.06 ? tone(2000, 0.5f)(time) : 0);
}

struct Listening {
  double median_delay_ms, longest_silence_ms;
};

// Leaves out the first second, while the call settles, and an incomplete last one. A beep starts
// at each full second, so its place within the second is the delay, which must stay below a second
// to be told apart.
Listening listen(const std::vector<float>& heard) {
  std::vector<double> delays;
  size_t silence = 0, longest_silence = 0;
  for (size_t second = SAMPLE_RATE; second + SAMPLE_RATE <= heard.size(); second += SAMPLE_RATE) {
    const std::span samples(&heard[second], SAMPLE_RATE);
    // The threshold lies between the hum at 0.05 and the beep at 0.5. 48 samples are 1 ms, so a
    // beep found at sample 4800 is 100 ms late.
    const auto beep = std::ranges::find_if(samples, [](float sample) { return sample > 0.2f; });
    if (beep != samples.end()) delays.push_back(double(beep - samples.begin()) / 48);
    // The run of silence is not reset between seconds, so a gap across the border counts whole.
    // The hum passes zero only for moments, so long runs mean missing sound.
    for (const float sample : samples)
      longest_silence = std::max(longest_silence, silence = std::abs(sample) < 0.001f ? silence + 1 : 0);
  }
  std::ranges::sort(delays);
  // at() throws if no beep was heard at all, rather than report a delay.
  return {delays.at(delays.size() / 2), double(longest_silence) / 48};
}

}

TEST_CASE("bench: sound in a call takes little of the processor") {
  measure_call(1, {}, "no processing");
  measure_call(1, ALL_PROCESSING, "all processing");
  measure_call(24, {}, "no processing");
  measure_call(24, ALL_PROCESSING, "all processing");
}

// By voice activity, on a made clock on which all ticks fall together: the delays are for comparing with each other.
TEST_CASE("bench: sound in bad weather is concealed and hardly later") {
  const std::pair<const char*, Weather> weathers[] = {
      {"calm", {}}, {"5 % loss", {.loss = 0.05}}, {"20 % loss", {.loss = 0.2}}, {"30 ms jitter", {.jitter = 30ms}}};
  // The entry is copied, as the array is const and the seed has to change.
  for (auto [what, weather] : weathers)
    for (weather.seed = 1; weather.seed <= 3; ++weather.seed) {
      Talkers call;
      call.pair.a.set_weather(weather);
      call.ann.devices.say(hum_and_beeps);
      uint32_t concealed = 0;
      for (int tick = 0; tick < 3000; ++tick) {  // the track's own report would take the count away
        call.run(TICK);
        // Reading and clearing in one step counts each concealed packet once.
        concealed += call.bob.health.packets_concealed.exchange(0);
      }
      const auto [delay, silence] = listen(call.bob.devices.take_heard());
      fmt::print("{:13} seed {}: {:5.2f} % concealed, delay {:3.0f} ms, longest silence {:3.0f} ms\n", what,
                 weather.seed, 100. * concealed / double(call.pair.a.sent.size()), delay, silence);
    }
}

TEST_CASE("bench: sound in the microphone's processing is delayed and costs this much") {
  const std::pair<const char*, AudioSettings> switches[] = {{"echo cancellation", {.echo_cancellation = true}},
                                                            {"all processing", ALL_PROCESSING}};
  for (const auto& [what, settings] : switches) {
    audio::MicProcessor processor;
    std::vector<float> out;
    const double before = thread_seconds();
    for (size_t number = 0; number < 150; ++number) {
      Block block = block_of(speech, number);
      processor.process_capture(block, settings);
      out.insert(out.end(), block.begin(), block.end());
    }
    const double seconds_a_block = (thread_seconds() - before) / 150;
    // For each lag up to 2400 samples, or 50 ms, adds up the products of the output and the speech
    // that much earlier. The sum peaks where both line up: a peak at 480 means 10 ms. Every fifth
    // sample is enough for that and saves time.
    std::vector<double> likeness(2400);
    for (size_t lag = 0; lag < likeness.size(); ++lag)
      for (size_t i = lag; i < out.size(); i += 5) likeness[lag] += out[i] * speech(double(i - lag) / SAMPLE_RATE);
    fmt::print("{:17} {:.0f} us a block, {:.1f} ms later\n", what, seconds_a_block * 1e6,
               double(std::ranges::max_element(likeness) - likeness.begin()) / 48);
  }
}
