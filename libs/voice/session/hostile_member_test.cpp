#include <random>

#include <doctest/doctest.h>

#include "voice/mls/signing_key.h"
#include "voice/session/media_thread.h"
#include "voice/share/software_encoder.h"
#include "voice/testing/party.h"
#include "voice/video/rtp/packets.h"

using namespace voice;
using namespace voice::testing;
using namespace std::chrono_literals;

namespace {

// Has the keys of the call, and sends whatever comes to mind.
class Mischief final : public Track {
 public:
  explicit Mischief(std::shared_ptr<std::atomic<int>> sent) : sent_(std::move(sent)) {}

  void flow(Line&, Flow flow, Time) override { flow_ = flow; }

  void tick(Line& line, Time) override {
    if (flow_ != Flow::Flowing) return;
    if (!std::exchange(is_announced_, true)) {
      line.say_speaking(1);
      line.say_video(VideoFormat{320, 180, 30, 1'000'000});
    }
    for (int i = 0; i < 3; ++i) {
      send(line, {.type = RTP_OPUS, .ssrc = line.own().audio, .payload = sealed(line, Media::Audio, noise(400))});
      const std::string frame = below(4) ? damaged(picture(below(2))) : noise(3000);
      const auto packets = video::packetize_h264_frame(sealed(line, Media::Video, frame), clock_);
      if (!packets) continue;
      for (const video::Packet& packet : *packets)
        send(line, {.type = RTP_H264, .marker = packet.marker, .ssrc = line.own().video, .payload = packet.payload});
    }
    clock_ += below(20) ? 960 : uint32_t(random_());
    ++*sent_;
  }

 private:
  size_t below(size_t end) { return random_() % end; }

  std::string noise(size_t most) {
    std::string bytes(1 + below(most), '\0');
    for (char& byte : bytes) byte = char(random_());
    return bytes;
  }

  std::string damaged(std::string bytes) {
    for (size_t i = below(8); i > 0; --i)
      bytes[below(below(2) ? std::min<size_t>(40, bytes.size()) : bytes.size())] = char(random_());
    if (below(5) == 0) bytes.resize(below(bytes.size()));
    return bytes;
  }

  std::string picture(bool is_key) { return encoder_.encode(Clip::draw_i420(320, 180, ++pictures_), is_key)->annex_b; }

  // Mostly as the others expect it; the mark at its end is forged, too.
  std::string sealed(Line& line, Media media, const std::string& frame) {
    const auto whole = line.encrypt(media, frame);
    if (!whole || below(10) == 0) return frame + "\xFA\xFA";
    return below(10) ? *whole : damaged(*whole);
  }

  void send(Line& line, Rtp packet) {
    packet.sequence = below(50) ? ++sequences_[packet.type == RTP_OPUS] : uint16_t(random_());
    packet.timestamp = clock_;
    line.send(packet, "");
  }

  const std::shared_ptr<std::atomic<int>> sent_;
  Flow flow_ = Flow::Stopped;
  bool is_announced_ = false;
  uint16_t sequences_[2]{};
  uint32_t clock_ = 0, pictures_ = 0;
  share::SoftwareEncoder encoder_ = share::SoftwareEncoder::open({320, 180, 30}, 250'000).value();
  std::mt19937 random_{1};
};

}

TEST_CASE("engine: a member who holds the keys and sends nonsense disturbs nobody else") {
  VoiceServer server;
  Member ana(server, 1), cleo(server, 3), ben(server, 2);
  const Threads threads;
  ana.join();
  cleo.join();
  REQUIRE(ana.events.connects());
  REQUIRE(cleo.events.connects());

  const auto sent = std::make_shared<std::atomic<int>>(0);
  const Events events;
  const MediaThread mad = MediaThread::start(
      threads, {.role = Role::Call,
                .login = ben.login(Member::SERVER, Member::CHANNEL),
                .server = ben.controls.server(),
                .signing_key = std::make_shared<const mls::SigningKey>(mls::SigningKey::generate()),
                .make_tracks = [sent](const MediaThread&) { return Tracks{std::make_shared<Mischief>(sent)}; },
                .report = events});
  REQUIRE(events.connects());
  CHECK(eventually([&] { return *sent > 200; }));

  CHECK(ana.hears({cleo.voice()}));
  cleo.show_camera();
  CHECK(ana.sees(cleo.user));
  CHECK_FALSE(ana.events.has_ended());
  CHECK_FALSE(events.has_ended());
  mad.stop();
  threads.wait();
}
