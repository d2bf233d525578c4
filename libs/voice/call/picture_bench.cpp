/*
 * Measures on the real clock how long a picture takes from one member's screen or camera to the
 * other member's view. Every picture carries a number; the receiving side reads it back and looks
 * up when that number was drawn or filmed. Both benchmarks let the call settle for WARM_UP, sample
 * for SPAN, and print medians beside the wanted values without asserting them.
 */
#include <bit>
#include <random>

#include "platform/capture/testing/x11_desktop.h"
#include "voice/call/timing_test.h"

using namespace voice;
using namespace voice::testing;

namespace {

constexpr auto WARM_UP = 2s, SPAN = 6s;  // the span holds a key frame

// A 1080p display that counts, in the blocks that Clip::number_in reads, while a quarter of it keeps changing.
// It counts in Gray code: one block a step, so that no capture finds half of a number.
class CountingDesktop {
 public:
  explicit CountingDesktop(bool shows_text) {
    if (shows_text) write_page();
    film_ = desktop_.open_window("Film", {950, 530, {960, 540}}, 0);
    // Sixteen columns of 120 pixels fill the width of 1920. The upper block of a column is white
    // when its bit is set and the lower one is the opposite, so black above white, as here, reads
    // as 0.
    for (int bit = 0; bit < BITS; ++bit)
      for (int row = 0; row < 2; ++row)
        blocks_[bit][row] = desktop_.open_window("Block", {120 * bit, 135 * row, {116, 131}}, row * WHITE);
  }

  // Shows the next number. From n - 1 to n, Gray code flips just the bit at n's count of trailing
  // zeros: 5 is 111 and 6 is 101, and 6 has one trailing zero, so only column 1 is repainted. The
  // number must stay from 1 to 65535, or `bit` would point outside the columns; `drawn_at` starts
  // with an entry for 0 to ensure the lower end.
  void count() {
    const uint32_t number = drawn_at.size();
    const int bit = std::countr_zero(number);
    const bool is_set = (number ^ number >> 1) >> bit & 1;
    desktop_.paint(film_, number % 256 * 0x010101);
    desktop_.paint(blocks_[bit][0], is_set * WHITE);
    desktop_.paint(blocks_[bit][1], !is_set * WHITE);
    // Noted after painting, at the index that equals the number just shown.
    drawn_at.push_back(Time::clock::now());
  }

  // Turns Gray code back by combining all its right shifts: 101 ^ 10 ^ 1 is 110, which is 6. A
  // picture without a readable number gives 0, which callers never take for a new one.
  static uint32_t number_in(const Picture& picture) {
    uint32_t number = 0;
    for (uint32_t code = Clip::number_in(picture).value_or(0); code; code >>= 1) number ^= code;
    return number;
  }

  std::vector<Time> drawn_at{Time::clock::now()};  // by number

 private:
  static constexpr int BITS = 16;
  static constexpr uint32_t WHITE = 0xFFFFFF;

  void write_page() {
    const uint32_t page = desktop_.open_window("Page", {0, 270, {940, 800}}, WHITE);
    // The default seed gives the same page in each run, so results can be compared.
    std::minstd_rand dice;
    std::string line(150, ' ');
    for (int y = 16; y < 800; y += 16) {
      for (char& letter : line) letter = dice() % 6 ? 'a' + dice() % 26 : ' ';
      desktop_.write(page, 10, y, line);
    }
  }

  capture::testing::X11Desktop desktop_{{1920, 1080}};
  uint32_t film_, blocks_[BITS][2];
};

// One row of the benchmark. Unless changed, it is a 1080p share at 30 frames a second without text
// or sound; `wanted` is only printed.
struct Share {
  const char* what;
  uint32_t height = 1080, frames_per_second = 30;
  bool shows_text = false, with_sound = false;
  const char* wanted;
};

// Measures the time from each change of the screen to the first picture that shows it.
void measure_share(const Share& share) {
  constexpr uint64_t STREAM = 301;
  CountingDesktop desktop(share.shows_text);
  Controls controls;
  const auto screens = share::system_sources(controls);
  // Declared before `ana`, whose desktop sound writes to `played` through a pointer.
  Tape played, heard;
  VoiceServer server;
  Member ana(server, 1, {.desktop_sound = played.recording(speech), .screens = screens.get()}), ben(server, 2);
  ana.devices.say({});
  join_all(ana, ben);
  const ShareWish wish{screens->share_sources()->at(0).id, share.height, share.frames_per_second, share.with_sound};
  const auto stream = ana.call->go_live(ana.login(STREAM, STREAM - 1), wish, Events());
  const auto view = ben.watch(STREAM, Events());

  const Time start = Time::clock::now() + WARM_UP;
  std::vector<double> delays;
  uint32_t seen = 0, pictures = 0;
  poll_for(WARM_UP + SPAN, [&] {
    // At least 7 ms lie between changes, which is still faster than 60 frames a second, so one
    // picture often answers for several changes.
    if (Time::clock::now() > desktop.drawn_at.back() + 7ms) desktop.count();
    stream->latest();
    heard.listen_to(ben.devices);
    const auto picture = view->latest();
    const uint32_t number = picture ? CountingDesktop::number_in(*picture) : 0;
    // Skips a picture already counted or unreadable, and a misread number that was never drawn and
    // would index past `drawn_at`.
    if (number <= seen || number >= desktop.drawn_at.size()) return;
    const Time now = Time::clock::now();
    pictures += now > start;
    // Each change since the last picture shows here for the first time. If 10 was seen and 13
    // arrives, the changes 11, 12 and 13 each add a delay, but `pictures` grows by one. During the
    // warm-up `seen` advances without samples.
    for (; seen < number; ++seen)
      if (now > start) delays.push_back(milliseconds(now - desktop.drawn_at[seen + 1]));
  });
  fmt::print("share, {:14} glass to glass median {:3.0f} ms, 95 % within {:3.0f}, {:.1f} frames a second", share.what,
             percentile(delays, 50), percentile(delays, 95), double(pictures) / SPAN.count());
  if (share.with_sound) fmt::print(", sound after {:.0f} ms", heard.delay_after(played));
  fmt::print(" (wanted: {})\n", share.wanted);
}

}

// Drawing the clip's picture stands for the conversion of a camera's.
TEST_CASE_FIXTURE(Prepared, "bench: engine: camera frame to picture") {
  VoiceServer server;
  Member ana(server, 1, {.camera = {1280, 720, 30}}), ben(server, 2);
  join_all(ana, ben);
  ana.show_camera();
  REQUIRE(ben.sees(ana.user));
  std::this_thread::sleep_for(WARM_UP);

  const auto clip = ana.sources.clip(share::SourceId::Kind::Camera);
  const auto frames = ben.call->remote_video();
  std::vector<double> delays;
  // Starting at the clip's present number keeps pictures from the warm-up out of the samples.
  uint32_t seen = clip->number();
  poll_for(SPAN, [&] {
    const uint32_t number = frames->latest(ana.user).and_then(Clip::number_in).value_or(0);
    // Unlike in a share, numbers that were skipped add nothing, so the count of delays is also the
    // count of pictures and gives the frame rate below.
    if (number > seen) delays.push_back(milliseconds(Time::clock::now() - clip->filmed_at(seen = number)));
  });
  fmt::print("camera 720p30: median {:.0f} ms (35 allowed), 95 % within {:.0f} (50), {:.1f} frames a second (29)\n",
             percentile(delays, 50), percentile(delays, 95), double(delays.size()) / SPAN.count());
}

TEST_CASE_FIXTURE(Prepared, "bench: engine: share from glass to glass") {
  measure_share({.what = "720p30", .height = 720, .wanted = "150 ms, 29 frames"});
  measure_share({.what = "1080p30", .wanted = "170 ms, 29 frames"});
  measure_share({.what = "1080p60", .frames_per_second = 60, .wanted = "55 frames"});
  measure_share({.what = "a page of text", .shows_text = true, .wanted = "310 ms"});
  measure_share({.what = "with sound", .with_sound = true, .wanted = "320 ms, the sound within 60 of it"});
}
