#include <doctest/doctest.h>

#include "voice/testing/bytes.h"
#include "voice/testing/camera_pair.h"
#include "voice/testing/ffmpeg.h"
#include "voice/transport/wire.h"
#include "voice/video/annex_b.h"
#include "voice/video/rtp/rtcp.h"
#include "voice/video/sps.h"

// Sender, receiver and decoder together.
namespace voice::video {
namespace {

using namespace std::chrono_literals;
using testing::bytes;
using testing::CameraPair;
using testing::Clip;
using Seen = std::vector<CameraPair::Seen>;

bool is_unbroken(const Seen& seen) {
  const auto skips = [](auto before, auto after) { return after.number != before.number + 1; };
  return !seen.empty() && std::ranges::adjacent_find(seen, skips) == seen.end();
}

long count_rtcp(const testing::LinePair::End& end, const char* start) {
  return std::ranges::count_if(end.sent_rtcp,
                               [&](const std::string& packet) { return packet.starts_with(bytes(start)); });
}

TEST_CASE("camera: is announced, every picture is seen, and the receiver reports on its schedule") {
  CameraPair pair;
  const Seen seen = pair.film(6s);
  CHECK(pair.a.said_video == std::vector<std::optional<VideoFormat>>{VideoFormat{320, 180, 30, 1'000'000}});
  CHECK(seen.size() >= 177);
  CHECK(is_unbroken(seen));
  CHECK(pair.b.said_wants == 2);
  CHECK(count_rtcp(pair.b, "81C9") == 6);
  CHECK(count_rtcp(pair.b, "8FCD") >= 58);
  CHECK(count_rtcp(pair.b, "81CD") == 0);
  CHECK(pair.a.events.empty());
}

TEST_CASE("camera: retransmissions make up for loss, jitter, reordering and duplicates") {
  for (const uint64_t seed : {1, 2, 3}) {
    CameraPair pair;
    pair.a.set_weather({.loss = 0.05, .duplicate = 0.02, .reorder = 0.02, .delay = 10ms, .jitter = 20ms, .seed = seed});
    CHECK(pair.film(10s).size() >= 270);
    CHECK(std::ranges::count(pair.a.sent, RTP_RTX, &Rtp::type) > 10);
  }
}

TEST_CASE("camera: after heavy loss the picture moves again within 2 s") {
  for (const uint32_t rtx : {103, 0}) {
    CameraPair pair;
    pair.a.ssrcs.rtx = rtx;
    pair.a.set_weather({.loss = 0.3});
    pair.film(3s);
    pair.a.set_weather({});
    pair.film(2s);
    const Seen seen = pair.film(1s);
    CHECK(seen.size() >= 29);
    CHECK(is_unbroken(seen));
    CHECK((count_rtcp(pair.b, "81CD") > 0) == (rtx != 0));
  }
}

TEST_CASE("camera: pauses while the keys change, and starts again with a key frame") {
  CameraPair pair;
  pair.film(500ms);
  pair.a.set_flow(Flow::Changing);
  pair.a.sent.clear();
  pair.film(500ms);
  CHECK((pair.a.sent.empty() && !pair.clip->is_sending()));

  pair.a.set_flow(Flow::Flowing);
  CHECK(is_unbroken(pair.film(500ms)));
  CHECK(unit_type(pair.a.sent.at(0).payload) == SPS);
  CHECK(pair.a.said_video.size() == 2);
}

TEST_CASE("camera: one that is switched off or unplugged is withdrawn, and the call goes on") {
  CameraPair pair;
  pair.film(200ms);
  REQUIRE(pair.frames->latest(pair.a.user));
  SUBCASE("off") {
    pair.sender.set_source(nullptr);
  }
  SUBCASE("unplugged") {
    pair.clip->end("gone");
  }
  SUBCASE("off while the keys change") {
    pair.a.set_flow(Flow::Changing);
    pair.sender.set_source(nullptr);
  }
  pair.film(40ms);
  pair.b.sent_rtcp.clear();
  pair.film(2s);
  CHECK(pair.a.said_video.back() == std::nullopt);
  CHECK_FALSE(pair.frames->latest(pair.a.user));
  CHECK((!pair.a.ended && !pair.clip->is_sending() && pair.b.sent_rtcp.empty()));
}

TEST_CASE("camera: one that nobody looks at isn't decoded, and moves again as soon as somebody does") {
  CameraPair pair;
  pair.film(1s);
  pair.is_looking = false;
  pair.film(4s);
  const uint64_t last = pair.frames->latest(pair.a.user, false).value().number;
  pair.b.sent_rtcp.clear();
  pair.film(4s);
  CHECK(pair.frames->latest(pair.a.user, false).value().number == last);
  CHECK(count_rtcp(pair.b, "81CE") == 0);

  pair.is_looking = true;
  CHECK(pair.film(1s).size() >= 25);
}

TEST_CASE("camera: a frame that can't be encrypted is dropped; only 30 in a row end the call") {
  CameraPair pair;
  pair.a.fails_to_encrypt = true;
  pair.film(900ms);
  CHECK((pair.a.sent.empty() && !pair.a.ended));
  pair.a.fails_to_encrypt = false;
  CHECK(is_unbroken(pair.film(300ms)));
  pair.a.fails_to_encrypt = true;
  pair.film(900ms);
  CHECK_FALSE(pair.a.ended);
  pair.film(1s);
  CHECK(pair.a.ended == "told not to encrypt");
}

TEST_CASE("camera: frames that don't open are counted, and a key frame is asked for once a second") {
  CameraPair pair;
  pair.b.fails_to_decrypt = true;
  CHECK(pair.film(2500ms).empty());
  CHECK(pair.receiver.counts().unopened_frames > 60);
  CHECK(count_rtcp(pair.b, "81CE") == 3);
  pair.b.fails_to_decrypt = false;
  CHECK(is_unbroken(pair.film(1s)));
}

TEST_CASE("camera: feedback steers the encoder, and a flood of it brings two key frames a second") {
  CameraPair pair;
  pair.film(1s);
  pair.a.sent.clear();
  for (int round = 0; round < 50; ++round) {
    pair.a.receive_rtcp(build_picture_loss(201, 102) +
                        bytes("8FCE 0005 000000C9 00000000 52454D42 01 09E848 00000066"));
    pair.a.receive_rtcp(bytes("81CE 0009"));
    pair.film(20ms);
  }
  CHECK(std::ranges::count(pair.a.sent, SPS, [](const Rtp& rtp) { return unit_type(rtp.payload); }) <=
        3);  // one for the rate
  CHECK(pair.clip->counters().key_frame_requests >= 50);
  CHECK(pair.clip->bitrate() == 400'000);
  CHECK(pair.sender.malformed_rtcp() == 50);
}

TEST_CASE("camera: a frame that is stuck for 500 ms gives way to a key frame") {
  CameraPair pair(std::make_shared<Clip>(640, 360));
  pair.run(20ms);
  pair.clip->film(pair.now());
  pair.sender.wake(pair.a, pair.now());
  REQUIRE(pair.sender.wake_at());
  pair.clip->film(pair.now() + 34ms);
  pair.sender.wake(pair.a, pair.now() + 500ms);
  CHECK_FALSE(pair.sender.wake_at());
  CHECK(pair.clip->counters().dropped_frames == 2);
  CHECK(is_unbroken(pair.film(1s)));
}

TEST_CASE("camera: forged packets are counted and do no lasting harm") {
  CameraPair pair;
  pair.film(500ms);
  Rtp replayed = pair.a.sent.front();
  replayed.sequence += 20'000;
  for (const Rtp& forged : {Rtp{.type = RTP_H264, .ssrc = 999, .payload = "A"}, Rtp{.type = RTP_RTX, .payload = "abc"},
                            Rtp{.type = RTP_RTX, .ssrc = 103, .payload = "ab"}, replayed})
    pair.b.receive(forged);
  pair.b.receive_rtcp(bytes("80C8 0001 00000066"));
  pair.film(1500ms);
  CHECK(is_unbroken(pair.film(500ms)));
  const auto& counts = pair.receiver.counts();
  CHECK((counts.unknown_packets == 2 && counts.empty_packets == 1 && counts.malformed_rtcp == 1 && counts.losses > 0));
}

TEST_CASE("camera: a call has 16 sources; an SSRC that changes hands leaves its former user") {
  CameraPair pair;
  pair.film(200ms);
  for (uint32_t user = 10; user <= 25; ++user) pair.b.receive(Peer{.user = user, .video = {{{.ssrc = user * 1000}}}});
  CHECK(pair.receiver.has_source(24, 24'000));
  CHECK_FALSE(pair.receiver.has_source(25, 25'000));

  pair.b.receive(Peer{.user = 24, .has_left = true});
  pair.b.receive(Peer{.user = 25, .video = {{{.ssrc = pair.b.ssrcs.video}, {.ssrc = 102}}}});
  pair.film(1200ms);
  CHECK_FALSE(pair.receiver.has_source(25, pair.b.ssrcs.video));
  CHECK((pair.frames->latest(25) && !pair.frames->latest(pair.a.user) && !pair.b.ended));
}

TEST_CASE("camera: ffmpeg reads what we send") {
  CameraPair pair;
  const Seen seen = pair.film(1s);
  pair.a.set_flow(Flow::Stopped);

  std::string stream;  // put together here, not by our receiver
  for (const Rtp& rtp : pair.a.sent) {
    const std::string& payload = rtp.payload;
    if (unit_type(payload) != FU_A)
      stream += bytes("000001") + payload;
    else
      stream += (payload[1] & 0x80 ? bytes("000001") + char((payload[0] & 0xE0) | (payload[1] & 0x1F)) : "") +
                payload.substr(2);
    if (rtp.marker && rtp.timestamp == seen.back().number * 3000) break;
  }
  const auto rgba = testing::ffmpeg("-f h264", stream, "-f rawvideo -pix_fmt rgba -vsync passthrough");
  REQUIRE_MESSAGE(rgba, rgba.error().text);
  constexpr size_t PICTURE = 320 * 180 * 4;
  REQUIRE(rgba->size() == seen.size() * PICTURE);
  for (size_t at = 0; at < seen.size(); ++at) {
    const auto* pixels = reinterpret_cast<const uint8_t*>(rgba->data()) + at * PICTURE;
    CHECK(Clip::number_in({{pixels, [](auto*) {}}, 320, 180}) == seen[at].number);
  }
}

// As other clients send: small units together in a STAP-A, large ones in fragments.
std::vector<Packet> aggregated(std::string_view frame, uint32_t timestamp) {
  std::vector<Packet> packets;
  auto plain = packetize_h264_frame(frame, timestamp).value();
  for (Packet& packet : plain) {
    if (unit_type(packet.payload) == FU_A) {
      packets.push_back(std::move(packet));
      continue;
    }
    if (packets.empty() || unit_type(packets.back().payload) != STAP_A ||
        packets.back().payload.size() + packet.payload.size() > 1200)
      packets.push_back({.timestamp = timestamp, .payload = {char(0x60 | STAP_A)}});
    append_u16(packets.back().payload, packet.payload.size());
    packets.back().payload += packet.payload;
    packets.back().marker = packet.marker;
  }
  return packets;
}

TEST_CASE("camera: we read what ffmpeg encodes, and show each picture at once") {
  std::string pictures;
  for (uint32_t number = 1; number <= 20; ++number) {
    const auto i420 = Clip::draw_i420(320, 180, number);
    pictures.append(i420.begin(), i420.end());
  }
  for (const std::string options :
       {"high -x264-params aud=1:slices=3:keyint=8:ref=3", "high -x264-params aud=1:cqm=jvt", "main -x264-params aud=1",
        "baseline -x264-params aud=1"}) {
    INFO(options);
    const auto stream = testing::ffmpeg("-f rawvideo -pix_fmt yuv420p -s 320x180", pictures,
                                        "-f h264 -c:v libx264 -tune zerolatency -profile:v " + options);
    REQUIRE_MESSAGE(stream, stream.error().text);

    CameraPair pair;
    pair.b.receive(Peer{.user = pair.a.user, .video = {{{.ssrc = 102}}}});
    uint16_t sequence = 65530;
    uint32_t number = 0;
    const std::string delimiter = bytes("00000001 09");
    for (size_t at = 0, end; at != std::string::npos; at = end) {
      end = stream->find(delimiter, at + 1);
      const std::string frame = stream->substr(at, end - at);
      CHECK(rewrite_h264_sps(frame));
      for (const Packet& packet : aggregated(frame, ++number * 3000))
        pair.b.receive(Rtp{.type = RTP_H264,
                           .marker = packet.marker,
                           .sequence = sequence++,
                           .timestamp = packet.timestamp,
                           .ssrc = 102,
                           .payload = packet.payload});
      CHECK(Clip::number_in(pair.frames->latest(pair.a.user).value()) == number);
    }
    CHECK(number == 20);
  }
}

}
}
