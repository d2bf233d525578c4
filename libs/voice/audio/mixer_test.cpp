/*
 * Checks how JitterBuffer orders, delays, conceals and trims packets, and how Mixer makes blocks
 * of them. The buffer tests push numbered packets and compare what comes out, block by block, with
 * a story in text, so nothing is decoded. The mixer tests queue Opus packets and look at the
 * strength of the mixed sound or count the blocks. Each run makes its own Health, from which the
 * trouble met on the way is read.
 */
#include "voice/audio/mixer.h"
#include "voice/audio/talkers_test.h"

using namespace voice;
using namespace voice::audio;
using namespace voice::testing;

namespace {

// A packet of 20 ms that carries its number.
void push(JitterBuffer& buffer, Health& health, uint16_t sequence) {
  buffer.push(sequence, "\xF8" + std::to_string(sequence), health);
}

// "." waits, "?" conceals.
std::string played(JitterBuffer& buffer, Health& health, int blocks) {
  std::string story;
  while (blocks-- > 0) {
    const auto packet = buffer.next(health);
    // No packet means that there is nothing to play yet, an empty one that a loss is to be
    // concealed. substr(1) cuts off the leading "\xF8", so that packet 2 shows as "2".
    story += (story.empty() ? "" : " ") + (!packet ? "." : packet->empty() ? "?" : packet->substr(1));
  }
  return story;
}

}

TEST_CASE("the jitter buffer puts packets in order, conceals three at most, and drops what makes no sense") {
  // A few packets are held back for two blocks, while eight play at once. Numbers wrap, so 0
  // follows 65535, and 65000 counts as long past. Between 1 and 9 seven packets are missing: three
  // are concealed, the other four skipped. The leap from 2 to 41 drops 1 and 2 as well.
  const struct {
    std::vector<uint16_t> arrived;
    std::string story;
    std::optional<std::string> trouble;
  } cases[] = {
      {{1, 3, 2, 2}, ". . 1 2 3", {}},
      {{65535, 0, 65000, 1}, ". . 65535 0 1", {}},
      {{1, 2, 3, 4, 5, 6, 7, 8}, "1 2 3", {}},
      {{1, 3}, ". . 1 ? 3", "packets concealed 1"},
      {{1, 9, 10}, ". . 1 ? ? ? 9 10", "packets concealed 3"},
      {{1}, ". . 1 ? ? ? . .", "packets concealed 3"},
      {{1, 2, 41}, ". . 41", "jitter resets 1"},
  };
  for (const auto& [arrived, story, trouble] : cases) {
    JitterBuffer buffer;
    Health health;
    for (const uint16_t sequence : arrived) push(buffer, health, sequence);
    // A story has one word for each block, so ". . 1 ? 3" with its four spaces asks for five
    // blocks.
    CHECK(played(buffer, health, int(std::ranges::count(story, ' ')) + 1) == story);
    CHECK(take_summary(health) == trouble);
  }
}

TEST_CASE("a jitter buffer that has run dry starts anew at any number, but not with a huge packet") {
  JitterBuffer buffer;
  Health health;
  push(buffer, health, 500);
  // Two waits, packet 500, three concealed blocks and one more wait: now the buffer is dry.
  played(buffer, health, 7);

  // One byte more than MOST_PACKET_BYTES. Had it been kept, 6 would come out before 7.
  buffer.push(6, std::string(1276, 'x'), health);
  push(buffer, health, 7);
  CHECK(played(buffer, health, 3) == ". . 7");
}

TEST_CASE("after a pause, the next word is heard from its first packet on") {
  JitterBuffer buffer;
  Health health;
  buffer.push(1, std::string(SILENCE_PACKET), health);
  played(buffer, health, 4);
  push(buffer, health, 2);
  CHECK(played(buffer, health, 3) == ". . 2");
}

TEST_CASE("a queue that stays longer than 160 ms is shortened to that") {
  JitterBuffer buffer;
  Health health;
  uint16_t sequence = 0;
  while (sequence < 10) push(buffer, health, sequence++);
  // One in and one out keeps ten packets, or 200 ms, waiting. Eight make 160 ms, so two have to
  // go, and no more in the 4 s that follow.
  for (int block = 0; block < 200; ++block) {
    push(buffer, health, sequence++);
    buffer.next(health);
  }
  CHECK(take_summary(health) == "late packets trimmed 2");
}

TEST_CASE("the mixer sums speakers at their volumes, and never beyond full scale") {
  Health health;
  Mixer mixer(health);
  for (const UserId user : {1, 2, 3}) {
    REQUIRE(mixer.add_source(user, uint32_t(user)));
    Encoder encoder = Encoder::for_voice().value();
    const Signal voice = user == 3 ? tone(3000, 0.001f) : tone(500.f * float(user), 0.4f);
    for (uint16_t i = 0; i < 10; ++i) mixer.queue_packet(uint32_t(user), i, *encoder.encode(block_of(voice, i)));
  }
  // Decoded Opus starts with the encoder's delay, so the first blocks are no measure of strength.
  for (int i = 0; i < 5; ++i) mixer.mix({});

  const Block mixed = mixer.mix({{2, 50}}).value();
  CHECK(strength_of(500, mixed) == doctest::Approx(0.4).epsilon(0.03));
  CHECK(strength_of(1000, mixed) == doctest::Approx(0.2).epsilon(0.03));
  // Two tones of 0.4 at double volume would peak at about 1.4 together.
  CHECK(std::ranges::max(mixer.mix({{1, 200}, {2, 200}}).value()) == 1);
  // User 3 has sent packets too, but a tone of 0.001 does not count as speaking.
  CHECK(mixer.speaking() == std::vector<UserId>{1, 2});

  mixer.flush();
  CHECK_FALSE(mixer.mix({}));
}

TEST_CASE("packets of any length fill blocks, and a broken one is passed over") {
  // Eight packets of 2.5 ms fill one block of 20 ms. A lone "\xFB" promises a count of frames and
  // lacks it, so it adds no block.
  const struct {
    std::vector<std::string> packets;
    int blocks;
  } cases[] = {
      {std::vector<std::string>(8, "\xE0\xFF\xFE"), 1},  // 2.5 ms each
      {{"\xFB\x06"}, 6},                                 // six frames of 20 ms
      {{"\xFB", "\xF8\xFF\xFE"}, 1},
  };
  for (const auto& [packets, blocks] : cases) {
    Health health;
    Mixer mixer(health);
    REQUIRE(mixer.add_source(1, 1));
    for (uint16_t i = 0; i < packets.size(); ++i) mixer.queue_packet(1, i, packets[i]);
    mixer.queue_packet(1, uint16_t(packets.size()), "\xF8");
    mixer.queue_packet(1, uint16_t(packets.size() + 2), "\xF8");

    // Health is looked at before each round, so the mix that conceals the missing number still
    // counts. Each case thus gives its own blocks, one for the "\xF8" after them and one
    // concealed: 6 + 2 = 8 for the six frames. Rounds of waiting have no value and add nothing.
    int before_loss = 0;
    for (int i = 0; i < 20 && health.packets_concealed == 0; ++i) before_loss += mixer.mix({}).has_value();
    CHECK(before_loss == blocks + 2);
  }
}

TEST_CASE("the mixer has room for 127 speakers, one source each") {
  Health health;
  Mixer mixer(health);
  for (uint32_t user = 1; user <= 127; ++user) REQUIRE(mixer.add_source(user, user));

  CHECK(mixer.add_source(128, 128).error().text == "Voice decoder budget exceeded");
  // The mixer is full, but user 5 only swaps one source for another, after which the old ssrc
  // leads to nobody.
  CHECK(mixer.add_source(5, 500));
  CHECK(mixer.user_of(5) == std::nullopt);
}
