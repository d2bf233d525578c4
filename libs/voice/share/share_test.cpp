#include <thread>

#include "voice/share/share.h"
#include "voice/share/viewer_test.h"
#include "voice/video/annex_b.h"

using namespace share_test;
using namespace std::chrono_literals;

namespace {

constexpr Size SIZE{64, 48};
constexpr VideoFormat FORMAT{SIZE.width, SIZE.height, 60, 4'000'000};

// A screen that changes only when the test says so.
struct Board {
  class Stream final : public capture::Stream {
   public:
    explicit Stream(Board& board) : board_(board) {}
    Size size() override { return board_.size; }
    Result<void> next(std::chrono::milliseconds, const Take& take) override {
      std::this_thread::sleep_for(1ms);
      if (const int64_t rgb = board_.untaken.exchange(-1); rgb >= 0)
        take({.size = board_.size, .bytes = plain_frame(board_.size, rgb).pixels});
      return {};
    }

   private:
    Board& board_;
  };

  Result<Capture> share(ShareSettings settings = {.format = FORMAT}) {
    return start_screen_share(std::make_unique<Stream>(*this), std::move(settings), {});
  }
  void paint(uint32_t rgb) {
    untaken = rgb;
    REQUIRE(comes_true([&] { return untaken < 0; }));
  }

  std::atomic<Size> size = SIZE;
  std::atomic<int64_t> untaken = -1;
};

// Graphics hardware that answers on cue.
struct Card {
  class Session final : public HardwareEncoder {
   public:
    explicit Session(Card& card) : card_(card) {}
    Result<std::string> encode(std::span<const uint8_t>, bool wants_key_frame) override {
      if (card_.cue) return *std::exchange(card_.cue, {});
      return std::string("\0\0\0\1", 4) + (wants_key_frame ? "\x65" : "\x41") + "slice";
    }

   private:
    Card& card_;
  };

  video::EncodedFrame encode(uint32_t bitrate = 4'000'000) {
    return encoder.encode(plain_frame(SIZE, RED), bitrate, false).value();
  }

  std::optional<Result<std::string>> cue;
  std::vector<uint32_t> opened_at;
  ScreenEncoder encoder{FORMAT, [this](const VideoFormat&, uint32_t bitrate) {
                          opened_at.push_back(bitrate);
                          return std::make_unique<Session>(*this);
                        }};
};

}

TEST_CASE_FIXTURE(Board, "share: a resting screen is encoded once, and again for a key frame or after a pause") {
  Viewer viewer(share());
  const auto has_sent = [&](size_t count) {
    comes_true([&] { return viewer.take() && viewer.frames.size() >= count; });
    std::this_thread::sleep_for(60ms);
    return viewer.take() && viewer.frames.size() == count && viewer.frames.back().is_key;
  };
  paint(RED);
  CHECK(has_sent(1));
  viewer.capture.video->want_key_frame();
  CHECK(has_sent(2));
  CHECK(viewer.frames[1].timestamp > viewer.frames[0].timestamp);

  viewer.capture.video->set_sending(false);
  paint(GREEN);
  CHECK(comes_true([&] { return rgb_at(viewer.capture.preview().value(), 0, 0) == GREEN; }));
  CHECK(has_sent(2));
  viewer.capture.video->set_sending(true);
  CHECK(has_sent(3));
  CHECK(viewer.sees(GREEN));
}

TEST_CASE_FIXTURE(Board, "share: the picture that met a full queue is sent though the screen rests") {
  Viewer viewer(share());
  for (uint32_t grey = 0; viewer.capture.video->counters().dropped_frames == 0; ++grey) paint(grey % 256);
  paint(BLUE);
  std::this_thread::sleep_for(30ms);
  CHECK(viewer.sees(BLUE));
}

TEST_CASE_FIXTURE(Board,
                  "share: a frame is stamped when it is ready, so that a slow encoder doesn't look like jitter") {
  const auto open_slowly = [](const VideoFormat&, uint32_t) {
    std::this_thread::sleep_for(100ms);
    return nullptr;
  };
  Viewer viewer(share({.format = FORMAT, .open_hardware = open_slowly}));
  paint(RED);
  REQUIRE(viewer.sees(RED));
  CHECK(viewer.frames[0].timestamp >= 90 * 100);
}

TEST_CASE_FIXTURE(Board, "share: a window that has grown is sent larger, though it rests since") {
  Viewer viewer(share({.format = FORMAT, .height = 720}));
  paint(RED);
  REQUIRE(viewer.sees(RED));
  size = Size{128, 96};
  paint(GREEN);
  CHECK(comes_true([&] { return viewer.take() && viewer.size == size.load(); }));
  CHECK(viewer.sees(GREEN));
  CHECK(viewer.capture.video->format().height == 96);
}

TEST_CASE_FIXTURE(Board, "share: a source that never gives a picture ends it") {
  CHECK(
      Viewer(share({.format = FORMAT, .first_frame_within = 20ms})).ending().starts_with("No screen frames received"));
}

TEST_CASE_FIXTURE(Board, "share: a picture of an impossible size ends it, and a camera isn't called a screen") {
  for (const bool is_camera : {false, true}) {
    size = SIZE;
    Viewer viewer(share({.is_camera = is_camera, .format = FORMAT}));
    size = Size{0, 2};
    untaken = RED;
    const std::string ending = viewer.ending();
    CHECK(ending == (is_camera ? "The camera stopped; it may have been unplugged"
                               : "Screen capture returned an unsupported frame size"));
  }
}

TEST_CASE("share: the format keeps the source's shape, is even, and never larger than it or 4K") {
  struct Case {
    Size source;
    uint32_t height;
    Size size;
  };
  for (const Case& is :
       {Case{{1920, 1080}, 720, {1280, 720}}, Case{{801, 601}, 1080, {800, 600}}, Case{{5120, 1440}, 0, {3840, 1080}},
        Case{{2160, 3840}, 0, {1214, 2160}}, Case{{2, 2000}, 480, {2, 480}}}) {
    const VideoFormat format = fit_format(is.source, is.height, 30).value();
    CHECK(Size{format.width, format.height} == is.size);
  }
  CHECK(!fit_format({1, 500}, 720, 30));
}

TEST_CASE_FIXTURE(Card, "encoder: a new rate reopens it only 15 % below or 25 % above the one in use") {
  CHECK(encode().is_key);
  for (const uint32_t near : {3'500'000, 3'400'001, 4'999'999}) CHECK(!encode(near).is_key);
  CHECK(encode(3'400'000).is_key);
  CHECK(encode(4'250'000).is_key);
  CHECK(opened_at == std::vector<uint32_t>{4'000'000, 3'400'000, 4'250'000});
}

TEST_CASE_FIXTURE(Card, "encoder: an oversized frame of the hardware is skipped, and a key frame follows") {
  encode();
  cue = std::string(video::MOST_ENCODED_BYTES + 1, 'x');
  CHECK(encode().annex_b.empty());
  CHECK(encode().is_key);
  CHECK(encoder.back_end() == video::Backend::Hardware);
}

TEST_CASE_FIXTURE(Card,
                  "encoder: when the hardware fails, that very picture is OpenH264's key frame, and it stays so") {
  encode();
  SUBCASE("an error") {
    cue = std::unexpected(base::Error{"lost"});
  }
  SUBCASE("no H.264") {
    cue = "noise";
  }
  const auto frame = encode();
  CHECK(frame.is_key);
  CHECK(video::open_software_decoder()->decode(frame.annex_b, video::validate_decoded_picture));
  encode(1'000'000);
  CHECK(encoder.back_end() == video::Backend::OpenH264);
  CHECK(opened_at.size() == 1);
}
