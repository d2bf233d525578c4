/*
 * Tests the voices of a call from one talker's microphone to the other's ears, on a clock the
 * tests move themselves. A case gives a microphone a tone, runs the call and measures that tone in
 * what the other side heard, or reads the packets, announcements and events noted on the lines.
 * Ann speaks through pair.a and bob through pair.b. Running the pair or a talker's devices
 * separately makes their clocks drift, blocks come late and ticks stall.
 */
#include "voice/audio/talkers_test.h"

using namespace voice;
using namespace voice::testing;

namespace {

// The strength of a tone that has lasted for a while.
float steady_strength(Talkers& call, Talker& listener, float hertz) {
  // The first 400 ms are thrown away, so that neither the start nor a setting changed just before
  // colours the measured 400 ms.
  call.run(400ms);
  listener.devices.take_heard();
  call.run(400ms);
  return strength_of(hertz, listener.devices.take_heard());
}

std::string speaking_story(const Talker& talker) {
  // User 1 beginning and then stopping reads "+1-1". An event of another kind makes std::get
  // throw, which fails the case.
  std::string story;
  for (const VoiceEvent& event : talker.line.events)
    story += (std::get<Speaking>(event).speaking ? "+" : "-") + std::to_string(std::get<Speaking>(event).user);
  return story;
}

doctest::Approx about(double strength) {
  // doctest multiplies epsilon by one plus the larger value, so about(0.3) allows some 0.04 either
  // way and about(0) still allows 0.03.
  return doctest::Approx(strength).epsilon(0.03);
}

}

TEST_CASE("each hears the other's voice and not their own") {
  Talkers call;
  call.ann.devices.say(tone(440));
  call.bob.devices.say(tone(1000));

  CHECK(steady_strength(call, call.bob, 440) == about(0.3));
  CHECK(steady_strength(call, call.bob, 1000) == about(0));
  CHECK(steady_strength(call, call.ann, 1000) == about(0.3));
  CHECK(audio::take_summary(call.bob.health) == std::nullopt);
}

TEST_CASE("speech is announced, closed by five packets of silence, and shown on both sides") {
  Talkers call;
  call.run(200ms);
  CHECK(call.pair.a.sent.empty());

  // A round lasts 200 + 800 ms, so both spurts should send equally many packets, and the second
  // begins one second, or SAMPLE_RATE samples, after the first.
  for (int spurt = 0; spurt < 2; ++spurt) {
    call.ann.devices.say(tone(440));
    call.run(200ms);
    call.ann.devices.say({});
    call.run(800ms);
  }

  const std::vector<Rtp>& sent = call.pair.a.sent;
  const size_t half = sent.size() / 2;
  CHECK(call.pair.a.said_speaking == std::vector<uint8_t>{1, 0, 1, 0});
  for (size_t i = half - 5; i < half; ++i) CHECK(sent[i].payload == audio::SILENCE_PACKET);
  // Together with the loop above this proves exactly five silences: the sixth packet from the end
  // of the spurt is still speech.
  CHECK(sent[half - 6].payload != audio::SILENCE_PACKET);
  // The pause uses up no sequence numbers. The cast keeps the difference right when the 16-bit
  // number wraps in between.
  CHECK(uint16_t(sent[half].sequence - sent[0].sequence) == half);
  CHECK(sent[half].timestamp - sent[0].timestamp == SAMPLE_RATE);  // the clock runs through the pause
  CHECK(speaking_story(call.ann) == "+1-1+1-1");
  CHECK(speaking_story(call.bob) == "+1-1+1-1");
  CHECK(audio::take_summary(call.bob.health) == std::nullopt);  // the end of speech is no loss
}

TEST_CASE("muted, nothing of the voice leaves from that tick on, and none of it later") {
  const AudioSettings plain, cleaned{.voice_isolation = true, .echo_cancellation = true};
  const CallSettings muted{.self_mute = true}, deafened{.self_deaf = true};
  for (const auto& [microphone, silenced] : {std::pair{plain, muted}, {plain, deafened}, {cleaned, muted}}) {
    CAPTURE(microphone.voice_isolation);
    CAPTURE(silenced.self_deaf);
    Talkers call;
    call.ann.controls.apply(microphone);
    call.ann.devices.say(speech);
    call.run(400ms);
    // From here on only packets sent after muting are counted, which should be the five closing
    // silences and nothing else.
    call.pair.a.sent.clear();

    call.ann.settings = silenced;
    call.run(400ms);
    CHECK(call.ann.controls.input_level_db == SILENT_DB);
    // The microphone falls quiet before unmuting, so a packet of speech after this could only
    // carry sound from the muted time.
    call.ann.devices.say({});
    call.ann.settings = {};
    call.run(400ms);

    CHECK(call.pair.a.sent.size() == 5);
    CHECK(std::ranges::count(call.pair.a.sent, audio::SILENCE_PACKET, &Rtp::payload) == 5);
  }
}

TEST_CASE("nothing is captured of a user who joins muted, not even before the first tick") {
  LinePair pair;
  Talker ann{pair.a};
  ann.settings.self_mute = true;
  // No tick follows, so the mute checked below has to come from flow() itself, which reads the
  // settings before it activates the worker.
  pair.set_flow(Flow::Flowing);
  CHECK(ann.worker->shared.active);
  CHECK_FALSE(ann.worker->shared.is_capture_enabled());
}

TEST_CASE("after a pause, however short, speech begins as if nothing had been said before") {
  // Equal payloads show that the encoder carried nothing over from the first tone, and that a
  // single silence is enough for that.
  for (const int silences : {1, 5}) {
    INFO(silences);
    LinePair pair;
    audio::SoundSender paused(Role::Call), fresh(Role::Call);
    REQUIRE(paused.send(pair.a, block_of(tone(440))));
    for (int i = 0; i < silences; ++i) paused.send_nothing(pair.a);

    REQUIRE(paused.send(pair.a, block_of(tone(1000))));
    REQUIRE(fresh.send(pair.b, block_of(tone(1000))));
    // The inner parentheses hand doctest a plain bool, so a failure doesn't print binary payloads.
    CHECK((pair.a.sent.back().payload == pair.b.sent.back().payload));
  }
}

TEST_CASE("volumes, gains and deafening decide how loud the other is") {
  Talkers call;
  call.ann.devices.say(tone(440, 0.2f));

  // The expected 0.4 is twice the tone's 0.2, so 250 percent acts as 200 here. The two gains of
  // 0.5 then halve it to 0.2 and 0.1.
  call.bob.settings.percent = {{call.pair.a.user, 250}};
  CHECK(steady_strength(call, call.bob, 440) == about(0.4));
  call.bob.controls.apply({.output_gain = 0.5f});
  CHECK(steady_strength(call, call.bob, 440) == about(0.2));
  call.ann.controls.apply({.input_gain = 0.5f});
  CHECK(steady_strength(call, call.bob, 440) == about(0.1));
  call.bob.settings.self_deaf = true;
  CHECK(steady_strength(call, call.bob, 440) == 0);
}

TEST_CASE("push-to-talk sends nothing from before the press, and shouting doesn't hold it open") {
  Talkers call;
  call.ann.controls.apply({.automatic_gain_control = true});
  call.ann.controls.transmit = TransmitMode::KeyUp;
  call.ann.devices.say(tone(440, 0.01f));
  call.run(1s);
  CHECK(call.pair.a.sent.empty());

  call.ann.devices.say(tone(1000, 0.9f));
  call.ann.controls.transmit = TransmitMode::KeyHeld;
  // 200 ms are ten ticks, and the first only fills the reserve, which leaves nine packets.
  call.run(200ms);
  CHECK(call.pair.a.sent.size() == 9);  // and one is in reserve

  // A constant full-scale signal is as loud as input gets, so if level alone opened the
  // microphone, releasing the key wouldn't close it.
  call.ann.devices.say([](double) { return 1.f; });
  call.ann.controls.transmit = TransmitMode::KeyUp;
  call.run(400ms);
  CHECK(call.pair.a.said_speaking == std::vector<uint8_t>{1, 0});
}

TEST_CASE("alone the user is shown speaking but nothing is sent; while keys change voices go on") {
  Talkers call;
  call.ann.devices.say(tone(440));
  call.pair.set_flow(Flow::Alone);
  call.run(200ms);
  CHECK(speaking_story(call.ann) == "+1");

  call.pair.set_flow(Flow::Stopped);
  call.run(200ms);
  CHECK(speaking_story(call.ann) == "+1-1");
  CHECK(call.pair.a.sent.empty());

  call.pair.set_flow(Flow::Changing);
  CHECK(steady_strength(call, call.bob, 440) == about(0.3));

  call.pair.set_flow(Flow::Stopped);  // as in a resume, after which the server has forgotten who speaks
  call.pair.set_flow(Flow::Flowing);
  call.run(200ms);
  // No 0 lies between the two, because the flow stopped in the middle of speech, before any
  // closing silence was due.
  CHECK(call.pair.a.said_speaking == std::vector<uint8_t>{1, 1});
}

TEST_CASE("a voice that can't be encrypted ends the call unsent; one that can't be decrypted is just not heard") {
  Talkers call;
  call.ann.devices.say(tone(440));
  call.bob.devices.say(tone(1000));
  // This fails on ann's line only: bob's voice is missing at her side, and the call goes on.
  call.pair.a.fails_to_decrypt = true;
  CHECK(steady_strength(call, call.ann, 1000) == 0);
  CHECK_FALSE(call.pair.a.ended);

  call.pair.a.sent.clear();
  // The text of the encryption error should reach Line::end() unchanged by way of the track's
  // send() and tick().
  call.pair.a.fails_to_encrypt = true;
  call.run(100ms);
  CHECK(call.pair.a.ended == "told not to encrypt");
  CHECK(call.pair.a.sent.empty());
}

TEST_CASE("who leaves stops speaking, and nobody can take over another's SSRC") {
  Talkers call;
  call.ann.devices.say(tone(440));
  call.run(400ms);
  // Bob's mixer already holds this SSRC for ann, so add_source() refuses user 7 and peer() ends
  // the call with its text.
  call.pair.b.receive(Peer{.user = 7, .audio_ssrc = call.pair.a.ssrcs.audio});
  CHECK(call.pair.b.ended == "Voice SSRC belongs to another participant");

  call.pair.b.receive(Peer{.user = call.pair.a.user, .has_left = true});
  CHECK(steady_strength(call, call.bob, 440) == 0);
  CHECK(speaking_story(call.bob) == "+1-1");
}

TEST_CASE("a microphone with a fast clock builds up no delay") {
  Talkers call;
  call.ann.devices.say(tone(440));
  // Ann's devices run 25 ms for every 20 ms tick, so 4 s of call bring about 5 s of sound.
  call.pair.run(4s, [&] { call.ann.run(25ms); });

  CHECK(call.ann.worker->shared.captured.size() <= 3);
  CHECK(call.ann.health.microphone_frames_dropped == 0);
  // Two packets in one tick still take two successive places on the clock, so the stamps advance
  // by one block per packet.
  CHECK(call.pair.a.sent.back().timestamp - call.pair.a.sent.front().timestamp ==
        (call.pair.a.sent.size() - 1) * BLOCK_SAMPLES);
}

TEST_CASE("a block that misses its tick tears no hole") {
  Talkers call;
  call.ann.devices.say(tone(440));
  call.run(200ms);
  // This tick finds no new block from the microphone; the next line delivers it late, and the
  // reserve has to cover for it.
  call.pair.run(TICK);
  call.ann.run(TICK);
  call.run(200ms);

  CHECK(std::ranges::count(call.pair.a.sent, audio::SILENCE_PACKET, &Rtp::payload) == 0);
}

TEST_CASE("a stall drops what has grown stale, and odd ticks are counted") {
  Talkers call;
  call.ann.devices.say(tone(440));
  call.run(200ms);
  bool were_streams_told = false;
  call.ann.add_streams = [&](auto&, bool, bool stalled) { were_streams_told |= stalled; };

  call.ann.run(250ms);
  // The gaps are 350, 1 and 39 ms: a stall, a catch-up tick and a late one. The worst delay is 350
  // - 20 = 330 ms.
  for (const auto after : {350ms, 351ms, 390ms}) call.ann.track.tick(call.pair.a, call.pair.now() + after);

  // The 250 ms captured before the stall were thrown away, so what goes out is silence.
  CHECK(call.pair.a.sent.back().payload == audio::SILENCE_PACKET);
  CHECK(were_streams_told);
  CHECK(call.ann.health.worst_tick_delay_ms == 330);
  CHECK(audio::take_summary(call.ann.health) == "late ticks 1, catch-up ticks 1, stalls (audio flushed) 1");
}

TEST_CASE("a watched stream is heard though nobody speaks") {
  Talkers call;
  // The mixer has no voice to give, so the 500 Hz heard can only come from this callback.
  call.bob.add_streams = [](std::optional<Block>& block, bool, bool) { block = block_of(tone(500)); };
  CHECK(steady_strength(call, call.bob, 500) == about(0.3));
}

TEST_CASE("in bad weather only what is lost is concealed") {
  Talkers call;
  call.pair.a.set_weather({.loss = 0.05, .duplicate = 0.05, .reorder = 0.02, .delay = 40ms, .jitter = 10ms});
  call.ann.devices.say(tone(440));
  call.run(10s);

  CHECK(call.bob.health.packets_concealed > 0);
  // 10 s are 500 packets. At 5% loss about 25 go missing, and the limit of 40 leaves room for
  // chance.
  CHECK(call.bob.health.packets_concealed < 500 * 0.08);
  CHECK(steady_strength(call, call.bob, 440) > 0.25);
}
