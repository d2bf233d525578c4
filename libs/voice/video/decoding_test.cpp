#include <future>
#include <semaphore>

#include <doctest/doctest.h>

#include "voice/testing/bytes.h"
#include "voice/testing/clip.h"
#include "voice/video/decoder.h"
#include "voice/video/decoding.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;
using testing::Clip;

struct Film {
  share::SoftwareEncoder encoder = share::SoftwareEncoder::open({320, 180, 30}, 1'000'000).value();
  uint32_t number = 0;

  Frame next(bool is_key = false) {
    EncodedFrame frame = encoder.encode(Clip::draw_i420(320, 180, ++number), is_key).value();
    return {.user = 1, .is_key = frame.is_key, .annex_b = std::move(frame.annex_b)};
  }
};

using Decode = std::function<Result<void>(std::string_view, const H264Decoder::PictureSink&)>;

struct MadeDecoder : H264Decoder {
  explicit MadeDecoder(Decode decode) : made(std::move(decode)) {}
  Result<void> decode(std::string_view frame, const PictureSink& sink) override { return made(frame, sink); }
  Decode made;
};

struct Bench {
  enum { Works, IsMissing, Fails, StaysSilent } hardware = Works;
  Film film;
  PictureSlot slot{nullptr};
  Time now{1h};
  Decoding decoding{slot, [this](auto) { return open_hardware(); }, open_software_decoder};

  std::unique_ptr<H264Decoder> open_hardware() {
    if (hardware == IsMissing) return nullptr;
    return std::make_unique<MadeDecoder>(
        [this, real = std::shared_ptr(open_software_decoder())](auto frame, const auto& sink) -> Result<void> {
          if (hardware == Fails) return std::unexpected(base::Error{"on cue"});
          return hardware == StaysSilent ? Result<void>() : real->decode(frame, sink);
        });
  }

  // Returns the backend that has shown the next frame, or what happened instead.
  std::string step(bool is_key = false, Decoding::Backlog backlog = {}) {
    if (!decoding.decode(film.next(is_key), backlog, now += 33ms)) return "wants a key frame";
    const bool is_shown = slot.latest() && Clip::number_in(*slot.latest()) == film.number;
    return is_shown ? slot.counters().read().backend : "not shown";
  }
};

TEST_CASE("decoding: without working hardware OpenH264 shows the same key frame, and the hardware gets another try "
          "after 30 s") {
  for (const auto trouble : {Bench::IsMissing, Bench::Fails}) {
    Bench bench{.hardware = trouble};
    CHECK(bench.step(true) == "OpenH264");
    bench.hardware = Bench::Works;
    CHECK(bench.step(true) == "OpenH264");
    bench.now += 30s;
    CHECK(bench.step() == "OpenH264");
    CHECK(bench.step(true) == "VA-API (hardware)");
  }
}

TEST_CASE("decoding: hardware that has worked is kept after one failure, and left after a second") {
  Bench bench;
  CHECK(bench.step(true) == "VA-API (hardware)");
  bench.hardware = Bench::Fails;
  CHECK(bench.step() == "wants a key frame");
  bench.hardware = Bench::Works;
  CHECK(bench.step() == "not shown");
  CHECK(bench.step(true) == "VA-API (hardware)");
  bench.hardware = Bench::Fails;
  CHECK(bench.step(true) == "OpenH264");
}

TEST_CASE("decoding: hardware that gives no picture for ten frames has failed") {
  Bench bench{.hardware = Bench::StaysSilent};
  for (int frame = 1; frame <= 9; ++frame) CHECK(bench.step() == "not shown");
  CHECK(bench.step() == "wants a key frame");
  CHECK(bench.step(true) == "OpenH264");
}

TEST_CASE("decoding: when behind it shows a picture every 100 ms, and skips to a key frame after 300") {
  Bench bench{.hardware = Bench::IsMissing};
  for (const std::string outcome : {"OpenH264", "not shown", "not shown", "not shown", "OpenH264"})
    CHECK(bench.step(false, {.has_more = true}) == outcome);
  CHECK(bench.step(false, {.waited = 301ms}) == "wants a key frame");
  CHECK(bench.step() == "not shown");
  CHECK(bench.step(true, {.waited = 301ms}) == "OpenH264");
  CHECK(bench.slot.counters().dropped_frames == 2);
}

TEST_CASE("decoding: a picture is scaled down to where it is shown, and one that is too large is refused") {
  const std::vector<uint8_t> grey(4000 * 2100, 128);
  for (const auto [width, height, box, shown_height] : {std::tuple{3000u, 1001u, 9999u, 854u},
                                                        {3840u, 1u, 9999u, 1u},
                                                        {1280u, 720u, 400u, 225u},
                                                        {720u, 1280u, 400u, 400u},
                                                        {3841u, 100u, 9999u, 0u},
                                                        {3840u, 2161u, 9999u, 0u}}) {
    PictureSlot slot;
    slot.set_box(box, box);
    const DecodedPicture picture{width, height, {grey, width}, {grey, width + 1}, {}, true};
    Decoding decoding(slot, {}, [&](auto) {
      return std::make_unique<MadeDecoder>([&](auto, const auto& sink) { return sink(picture); });
    });
    CHECK(decoding.decode({.annex_b = testing::bytes("000001 41AA")}, {}, Time{1h}) == (shown_height > 0));
    CHECK(slot.latest().value_or(Picture{}).height == shown_height);
  }
}

TEST_CASE("decoding: no decoder sees an SPS that names a huge size, or too many large pictures to keep") {
  for (const auto& [sps, is_bearable] : {std::pair{"6742C03E DA 0020 0008 06 40", false},  // 8192 x 4096
                                         {"6742C033 D9 C0 3C 00 43 E4", false},            // 3840 x 2160, 6 times
                                         {"6742C033 D9 80 3C 00 43 E4", true}}) {          // 5 times
    INFO(std::string(sps));
    PictureSlot slot;
    int opened = 0;
    Decoding decoding(slot, {}, [&](auto) { return ++opened, open_software_decoder(); });
    decoding.decode({.is_key = true, .annex_b = testing::bytes("000001") + testing::bytes(sps)}, {}, Time{1h});
    CHECK((opened > 0) == is_bearable);
    CHECK(slot.latest().has_value() == !is_bearable);  // one without pixels
  }
}

TEST_CASE("decoding: when cameras want more room than there is, the largest goes until there is") {
  const auto room = std::make_shared<ReferenceRoom>();
  PictureSlot slot;
  Decoding decoding(slot, {}, open_software_decoder, room);
  Film film;
  CHECK(decoding.decode(film.next(true), {}, Time{1h}));
  const int larger = 0, smaller[2000]{};
  CHECK_FALSE(room->holds(&larger, 100'000'000));
  CHECK(decoding.decode(film.next(), {}, Time{1h}));

  for (const int& one : smaller) CHECK(room->holds(&one, 50'000));
  CHECK_FALSE(decoding.decode(film.next(), {}, Time{1h}));
  CHECK_FALSE(slot.latest()->rgba);
  for (const int& one : smaller) room->leave(&one);
  CHECK(decoding.decode(film.next(true), {}, Time{1h}));
  CHECK(slot.latest()->rgba);
}

TEST_CASE("decoder: ending it doesn't wait for another process that hangs") {
  std::binary_semaphore is_decoding{0};
  const auto open = [&](std::stop_token ending) {
    return std::make_unique<MadeDecoder>([&, ending](auto, const auto&) -> Result<void> {
      is_decoding.release();
      while (!ending.stop_requested()) std::this_thread::sleep_for(1ms);
      return std::unexpected(base::Error{"on cue"});
    });
  };
  Decoder decoder(std::make_shared<PictureSlot>(), {.open_software = open});
  CHECK(decoder.submit(Film().next(), {}));
  is_decoding.acquire();
}

TEST_CASE("decoder: a frame that waits while it starts is shown, too") {
  const auto open_slowly = [](std::stop_token ending) {
    std::this_thread::sleep_for(400ms);
    return open_software_decoder(ending);
  };
  const auto slot = std::make_shared<PictureSlot>();
  Decoder decoder(slot, {.open_software = open_slowly});
  Film film;
  for (const bool is_key : {true, false}) CHECK(decoder.submit(film.next(is_key), {}));
  const VideoCounters& counters = slot->counters();
  while (counters.frames + counters.dropped_frames < 2) std::this_thread::sleep_for(1ms);
  CHECK(counters.dropped_frames == 0);
}

TEST_CASE("decoder: its thread lets 16 frames wait, and tells whose frame failed") {
  std::binary_semaphore is_decoding{0};
  std::promise<void> go;
  const auto held_up = [&](auto, const auto&) -> Result<void> {
    is_decoding.release();
    go.get_future().wait();
    return std::unexpected(base::Error{"on cue"});
  };
  std::counting_semaphore<> shown{0};
  const auto slot = std::make_shared<PictureSlot>([&] { shown.release(); });
  Decoder decoder(slot, {[&](auto) { return std::make_unique<MadeDecoder>(held_up); }, open_software_decoder});
  Film film;
  film.next();

  CHECK(decoder.submit(film.next(), {}));
  is_decoding.acquire();
  for (int frame = 1; frame <= 16; ++frame) CHECK(decoder.submit(film.next(frame == 16), {}));
  CHECK_FALSE(decoder.submit(film.next(), {}));
  go.set_value();

  REQUIRE(shown.try_acquire_for(60s));
  CHECK(Clip::number_in(*slot->latest()) == 18);
  CHECK(decoder.take_key_frame_wish() == 1);
  CHECK_FALSE(decoder.take_key_frame_wish());
}

}
}
