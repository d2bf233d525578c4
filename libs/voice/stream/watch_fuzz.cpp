#include <cstdlib>

#include "voice/stream/watch_track.h"
#include "voice/testing/clip.h"
#include "voice/testing/line_pair.h"
#include "voice/transport/wire.h"
#include "voice/video/rtp/rtcp.h"

// A hostile server, and a hostile streamer behind it: packets, reports and announcements in any order, all the way to
// the decoders. Whatever comes, what the watcher sends stays well formed.
namespace {

using namespace std::chrono_literals;
using namespace voice;

// A true key frame, so that forged frames behind it reach the depths of the decoder.
const std::vector<video::Packet>& key_frame() {
  static const auto packets = [] {
    auto encoder = share::SoftwareEncoder::open({64, 48, 30}, 250'000).value();
    return video::packetize_h264_frame(encoder.encode(testing::Clip::draw_i420(64, 48, 1), true)->annex_b, 0).value();
  }();
  return packets;
}

// Sequence numbers and timestamps move by steps, mostly small ones.
struct Streamer {
  testing::LinePair::End& line;
  uint16_t sequence = 0;
  uint32_t timestamp = 0;

  void send(uint8_t type, uint32_t ssrc, bool marker, std::string_view payload) {
    ++sequence;
    line.receive(Rtp{type, marker, false, sequence, timestamp, ssrc, sequence, std::string(payload)});
  }
};

}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  testing::LinePair pair;
  stream::StreamMix mix;
  stream::WatchTrack watcher(mix.add_input(std::make_shared<std::atomic<uint16_t>>(100)),
                             std::make_shared<video::PictureSlot>(), {.has_thread = false});
  pair.b.add(watcher);
  pair.set_flow(Flow::Flowing);
  pair.b.receive(Peer{.user = 1, .audio_ssrc = 1, .video = {{{2, 3}}}});
  Streamer sound{pair.b}, pictures{pair.b};
  const auto listen = [&] {
    std::optional<Block> block;
    mix.mix_into(block, true, false, pair.now());
  };

  // A step is a kind, a small number, a length and that many bytes.
  std::string_view rest(reinterpret_cast<const char*>(bytes), size);
  for (int steps = 0; rest.size() >= 3 && steps < 200; ++steps) {
    const uint8_t kind = read_u8(rest, 0), number = read_u8(rest, 1);
    const std::string_view body = rest.substr(3, read_u8(rest, 2));
    rest.remove_prefix(3 + body.size());
    Streamer& either = number & 1 ? sound : pictures;
    switch (kind % 10) {
    case 0:
      pictures.send(RTP_H264, 2, number & 1, body);
      break;
    case 1:
      pictures.send(number & 2 ? RTP_RTX : RTP_H264, number >> 2 & 7, number & 1, body);
      break;
    case 2:
      for (const video::Packet& packet : key_frame()) pictures.send(RTP_H264, 2, packet.marker, packet.payload);
      break;
    case 3:
      sound.send(RTP_OPUS, 1, false, body);
      sound.timestamp += BLOCK_SAMPLES;
      break;
    case 4:
      if (body.size() >= 4) either.timestamp += read_u32(body, 0);
      if (body.size() >= 6) either.sequence += read_u16(body, 4);
      break;
    case 5:
      either.sequence += int8_t(number) / 2;
      either.timestamp += 3000;
      break;
    case 6:
      pair.b.receive_rtcp(
          video::rtcp_packet(video::SENDER_REPORT, 0, number % 4, std::string(body).append(20, '\0').substr(0, 20)));
      break;
    case 7:
      pair.b.receive(Peer{.user = number % 3u,
                          .has_left = number > 200,
                          .audio_ssrc = uint32_t(body.size() % 5),
                          .video = {{{number >> 2 & 7u, number >> 5}}}});
      break;
    case 8:
      pair.b.set_flow(Flow(number % 4));
      break;
    default:
      pair.run(number * 1ms, listen);
    }
  }
  pair.run(600ms, listen);
  for (const std::string& compound : pair.b.sent_rtcp)
    if (!video::read_rtcp_feedback(compound)) std::abort();
  return 0;
}
