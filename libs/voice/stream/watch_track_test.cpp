/*
 * Runs a real sender and a real watcher against each other over a simulated line, on a clock that
 * moves only when the test moves it. Show films numbered pictures and encodes a 500 Hz tone on a's
 * side. On b's side it notes which picture came out when, and every sample that the mix gave. The
 * cases then compare numbers, tone and delays. The order of measurements matters, because go_on()
 * clears what was seen and sound_delay() also clears what was heard.
 */
#include <doctest/doctest.h>

#include "voice/audio/opus.h"
#include "voice/stream/watch_track.h"
#include "voice/testing/bytes.h"
#include "voice/testing/clip.h"
#include "voice/testing/fake_devices.h"
#include "voice/testing/line_pair.h"
#include "voice/transport/wire.h"
#include "voice/video/sender.h"

namespace voice::stream {
namespace {

using namespace std::chrono_literals;
using testing::Clip;

// A streams, b watches. The server's sender reports and b's call, which plays the sound, are made here.
struct Show : testing::LinePair {
  struct Seen {
    uint32_t number;
    Time at;
  };

  std::vector<Seen> seen;
  std::vector<float> heard;  // from the first tick on
  const Time start = now();
  const std::shared_ptr<Clip> clip = std::make_shared<Clip>();
  // A picture whose number can't be read is noted as 0. The callback reaches the slot through the
  // member, which is set by the time pictures arrive.
  const std::shared_ptr<video::PictureSlot> slot = std::make_shared<video::PictureSlot>(
      [this] { seen.push_back({Clip::number_in(*slot->latest()).value_or(0), now()}); });
  StreamMix mix;
  video::VideoSender sender{Role::Stream};
  WatchTrack watcher{mix.add_input(std::make_shared<std::atomic<uint16_t>>(100)),
                     slot,
                     {.open_software = video::open_software_decoder, .has_thread = false}};

  audio::Encoder encoder = audio::Encoder::for_stream().value();
  uint16_t blocks = 0;
  // 0 makes the streamer silent, and 2 sends sound twice as fast as it can be played.
  int blocks_a_tick = 1;
  float amplitude = 0.3f;

  Show() {
    a.add(sender);
    b.add(watcher);
    sender.set_source(clip);
    set_flow(Flow::Flowing);
    a.say_speaking(2);
  }

  void go_on(Time::duration span) {
    seen.clear();
    // The clip is filmed once a millisecond, so a picture is late by less than that. What is left
    // in seen afterwards comes from this span alone.
    for (const Time end = now() + span; now() < end; run(1ms, [&] { tick(); })) clip->film(now());
  }

  void tick() {
    for (int count = 0; count < blocks_a_tick; ++count) send_block();
    // Waits for a first block, since the report names the timestamp of the last one sent.
    if (blocks > 0 && (now() - start) % 1s == 0s) {
      send_report(a.ssrcs.audio, (blocks - 1) * BLOCK_SAMPLES);
      // The clip's first picture bears the timestamp 90'000 / 30 = 3000, so that is where the
      // count stands at the start.
      send_report(a.ssrcs.video, (now() - start) * 90 / 1ms + 3000);
    }
    std::optional<Block> played;
    mix.mix_into(played, true, false, now());
    // A silent block stands in when the mix has nothing, so that a position in heard is also a
    // time.
    std::ranges::copy(played.value_or(Block{}), std::back_inserter(heard));
  }

  void send_block() {
    Block block;
    // The tone begins at phase 0 in every block, and at 500 Hz the joints are smooth if a block
    // holds whole periods.
    for (size_t at = 0; at < block.size(); ++at)
      block[at] = amplitude * std::sin(2 * std::numbers::pi * 500 * at / SAMPLE_RATE);
    // Sequence numbers start at 65500 and wrap to 0 at the 36th block after the first, so the
    // longer cases cross the wrap.
    a.send({.type = RTP_OPUS,
            .sequence = uint16_t(65500 + blocks),
            .timestamp = uint32_t(blocks * BLOCK_SAMPLES),
            .ssrc = a.ssrcs.audio,
            .payload = encoder.encode(block).value()},
           "");
    ++blocks;
  }

  void send_report(uint32_t ssrc, uint32_t timestamp) {
    std::string body;
    // The body of a sender report: NTP seconds, their fraction, the RTP timestamp, and the counts
    // of packets and bytes. The fraction can be 0 because reports go out on whole seconds. Sound
    // and video use the same clock, which makes them comparable.
    for (const uint32_t word : {uint32_t((now() - start) / 1s), 0u, timestamp, 0u, 0u}) append_u32(body, word);
    a.send_rtcp(video::rtcp_packet(video::SENDER_REPORT, 0, ssrc, body), "");
  }

  // The share of the last blocks in which the tone is whole.
  double tone_in_last(size_t count) const {
    // Needs at least that many blocks in heard. A block counts if the tone has a strength above
    // 0.25, where 0.3 was sent.
    size_t whole = 0;
    for (size_t back = 1; back <= count; ++back)
      whole += testing::strength_of(500, std::span(heard).last(back * BLOCK_SAMPLES).first(BLOCK_SAMPLES)) > 0.25f;
    return double(whole) / count;
  }

  // The delay of a beep from the sender to the ear.
  Time::duration sound_delay() {
    // Takes two seconds: one of silence to flush the old tone, and one with the beep. The first
    // sample above half the amplitude marks its arrival. The 40 ms added are those by which the
    // mix reports a block as heard after it was mixed.
    amplitude = 0;
    go_on(1s);
    amplitude = 0.3f;
    heard.clear();
    go_on(1s);
    const long silent = std::ranges::find_if(heard, [](float sample) { return sample > 0.15f; }) - heard.begin();
    return silent * Time::duration(1s) / SAMPLE_RATE + 40ms;
  }

  // Needs a picture seen in the last go_on().
  Time::duration picture_delay() const { return seen.back().at - clip->filmed_at(seen.back().number); }

  long key_frame_requests() const {
    // In RTCP, 81 CE opens a picture loss indication: version 2 with format 1, then packet type
    // 206.
    return std::ranges::count_if(b.sent_rtcp, [](auto& packet) { return packet.starts_with(testing::bytes("81CE")); });
  }
};

long milliseconds(Time::duration span) {
  return span / 1ms;
}

TEST_CASE("watching: a silent stream shows every picture from the first, after a short delay") {
  Show show;
  show.blocks_a_tick = 0;
  show.go_on(3s);
  // Three seconds at thirty pictures a second make about 90.
  REQUIRE(show.seen.size() > 80);
  CHECK(show.seen.front().at - show.start < 250ms);
  // First and last number span exactly as many pictures as were seen, so none is missing between
  // them.
  CHECK(show.seen.back().number - show.seen.front().number + 1 == show.seen.size());
  CHECK(milliseconds(show.picture_delay()) < 200);
  CHECK(show.a.events.size() == 1);  // live
  CHECK(show.slot->counters().read().width == 320);
}

TEST_CASE("watching: lips and sound agree, in fair and in bad weather") {
  for (const testing::Weather& weather :
       {testing::Weather{}, {.loss = 0.05, .reorder = 0.02, .delay = 20ms, .jitter = 30ms}}) {
    Show show;
    show.a.set_weather(weather);
    show.go_on(10s);
    CHECK(show.seen.size() > 260);
    CHECK(show.tone_in_last(400) > 0.9);
    // The sound must come first: measuring it runs two more seconds, and the picture's delay is
    // then taken at their end.
    const long sound = milliseconds(show.sound_delay()), picture = milliseconds(show.picture_delay());
    CAPTURE(sound);
    CAPTURE(picture);
    CHECK(std::abs(sound - picture) <= 40);
    CHECK(sound < 400);
  }
}

TEST_CASE("watching: sound that has piled up is played faster until the delay is as before") {
  Show show;
  show.go_on(2s);
  const Time::duration usual = show.sound_delay();
  show.blocks_a_tick = 2;
  show.go_on(200ms);
  show.blocks_a_tick = 1;
  // The 200 ms of double sending leave about 200 ms of extra sound, part of which may be worked
  // off while the delay is measured.
  CHECK(milliseconds(show.sound_delay() - usual) > 150);
  show.sender.set_source(nullptr);
  show.go_on(50s);
  // Stands before the next sound_delay(), which clears heard. Faster playing must not have damaged
  // a single one of these blocks.
  CHECK(show.tone_in_last(2000) == 1);
  CHECK(milliseconds(show.sound_delay() - usual) < 50);
}

TEST_CASE("watching: after a pause of any length the sound is whole again at once") {
  for (const auto pause : {60ms, 120ms, 140ms, 160ms, 1000ms}) {
    INFO(pause.count());
    Show show;
    show.sender.set_source(nullptr);
    show.go_on(1s);
    // Sequence and timestamp count the blocks sent, so a pause leaves no hole in them. The
    // receiver sees only that everything after it comes later than planned.
    show.blocks_a_tick = 0;
    show.go_on(pause);
    show.blocks_a_tick = 1;
    show.go_on(1s);
    CHECK(show.tone_in_last(25) == 1);
  }
}

TEST_CASE("watching: while the keys change nothing plays; afterwards all starts again") {
  Show show;
  show.go_on(1s);
  show.b.set_flow(Flow::Changing);
  show.go_on(500ms);
  // Here seen covers just the half second of the pause, while heard reaches back further, so only
  // its last blocks are looked at.
  CHECK((show.seen.empty() && show.tone_in_last(15) == 0));
  CHECK(show.slot->counters().dropped_frames > 15);

  show.b.set_flow(Flow::Flowing);
  show.go_on(1s);
  CHECK((show.seen.size() > 15 && show.tone_in_last(25) == 1));
}

TEST_CASE("watching: a picture that stands still asks for a key frame five times a second, and for video once") {
  Show show;
  show.go_on(1s);
  // Only sound gets through, so the stream is alive while its picture stands still.
  show.a.loses = [](const Rtp& packet) { return packet.type != RTP_OPUS; };
  // Long enough for the wait of five seconds, begun before the freeze, to run out. After that the
  // wants come every second, which makes 2 in the two seconds measured.
  show.go_on(5s);
  const long requests = show.key_frame_requests(), wants = show.b.said_wants;
  show.go_on(2s);
  CHECK(show.key_frame_requests() - requests == 10);
  CHECK(show.b.said_wants - wants == 2);
  CHECK(show.slot->counters().key_frame_requests == show.key_frame_requests());

  show.a.loses = {};
  show.go_on(2s);
  CHECK(show.seen.size() > 25);
}

TEST_CASE("watching: however many look on, the one who streams is heard") {
  Show show;
  // Fifty viewers with an SSRC each are more than the 16 sources that can be held, but they send
  // no sound and must not crowd out the streamer.
  for (uint32_t viewer = 10; viewer < 60; ++viewer) show.b.receive(Peer{.user = viewer, .audio_ssrc = 1000 + viewer});
  show.go_on(1s);
  CHECK_FALSE(show.b.ended);
  CHECK(show.tone_in_last(25) == 1);
}

TEST_CASE("watching: who has left is neither seen nor heard") {
  Show show;
  show.go_on(1s);
  show.b.receive(Peer{.user = show.a.user, .has_left = true});
  show.go_on(1s);
  CHECK((show.seen.empty() && show.tone_in_last(40) == 0));
}

TEST_CASE("watching: a faulty announcement ends the stream") {
  std::vector<VideoSsrcs> many;
  // Sixteen more on top of the streamer's own source go past the limit.
  for (uint32_t ssrc = 1; ssrc <= 16; ++ssrc) many.push_back({.ssrc = ssrc});
  const std::pair<Peer, std::string> cases[] = {
      {{.user = 3, .audio_ssrc = 101}, "Stream audio SSRC belongs to another participant"},
      {{.user = 3, .video = {{{302, 102}}}}, "Invalid video retransmission SSRC"},
      {{.user = 3, .video = {{{302, 103}}}}, "Invalid video retransmission SSRC"},
      {{.user = 3, .video = many}, "Voice channel announces more video sources than supported"}};
  for (const auto& [peer, why] : cases) {
    Show show;
    show.go_on(40ms);
    show.b.receive(peer);
    CHECK(show.b.ended == why);
  }
}

TEST_CASE("streaming: a screen that fails ends its connection with its reason") {
  Show show;
  show.go_on(100ms);
  show.clip->end("The selected screen or window stopped sharing");
  // One millisecond is enough, because end() notifies the sender instead of waiting for the next
  // picture.
  show.go_on(1ms);
  CHECK(show.a.ended == "The selected screen or window stopped sharing");
}

}
}
