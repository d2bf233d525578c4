#include <thread>

#include <doctest/doctest.h>
#include <signal.h>
#include <unistd.h>

#include "media/decoding/call_video.h"
#include "media/decoding/processes_test.h"
#include "voice/testing/clip.h"

using namespace decoding;
using namespace std::chrono_literals;
using decoding::testing::children_of;

namespace {

using Clock = std::chrono::steady_clock;

// Somebody's camera.
struct Camera {
  explicit Camera(uint32_t width, uint32_t height) : clip(width, height, 30) { clip.set_sending(true); }

  // The size of the next picture, or what happened instead.
  std::string decode_next(voice::video::H264Decoder& decoder) {
    clip.film(now += 34ms);
    std::string outcome = "no picture";
    const auto note = [&](const voice::video::DecodedPicture& picture) {
      outcome = fmt::format("{} x {}", picture.width, picture.height);
      return voice::video::validate_decoded_picture(picture);
    };
    const auto decoded = decoder.decode(clip.take().value().value().annex_b, note);
    return decoded ? outcome : decoded.error().text;
  }

  voice::testing::Clip clip;
  Clock::time_point now{1h};
};

}

TEST_CASE("call video: somebody's video may change its size, and if its decoder ends, the others' go on") {
  Camera ana(320, 180), larger(1280, 720), ben(320, 180);
  const auto anas = open_call_video({});
  CHECK(ana.decode_next(*anas) == "320 x 180");
  CHECK(ana.decode_next(*anas) == "320 x 180");
  CHECK(larger.decode_next(*anas) == "1280 x 720");

  const auto ended = children_of(getpid());
  const auto bens = open_call_video({});
  CHECK(ben.decode_next(*bens) == "320 x 180");
  for (const pid_t decoder : ended) kill(decoder, SIGKILL);
  CHECK(larger.decode_next(*anas) == "the video's decoder has ended");
  CHECK(ben.decode_next(*bens) == "320 x 180");
}

TEST_CASE("call video: closing it doesn't wait for a decoder that hangs, and leaves no process") {
  std::stop_source ending;
  auto decoder = open_call_video(ending.get_token());
  Camera camera(320, 180);
  CHECK(camera.decode_next(*decoder) == "320 x 180");
  for (const pid_t program : children_of(getpid()))
    for (const pid_t hanging : children_of(program)) kill(hanging, SIGSTOP);
  const std::jthread closing([&] {
    std::this_thread::sleep_for(50ms);
    ending.request_stop();
  });
  const auto start = Clock::now();
  CHECK(camera.decode_next(*decoder) == "the video's decoder has ended");
  CHECK(Clock::now() - start < 4s);  // it would wait for 5 s
  decoder.reset();
  while (!children_of(getpid()).empty()) std::this_thread::sleep_for(5ms);
}
