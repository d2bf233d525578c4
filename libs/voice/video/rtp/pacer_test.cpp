#include <doctest/doctest.h>

#include "voice/video/rtp/pacer.h"
#include "voice/video/rtp/retransmission.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;

const Time START{1h};
const Packet FULL{.payload = std::string(1166, 'x')};

TEST_CASE("pacer: a frame leaves at 2.5 times the rate after a short burst, and retransmissions get a fifth") {
  constexpr uint32_t RATE = 2'000'000;
  SendPacer pacer;
  pacer.queue_frame(std::vector(1000, FULL), START, RATE);
  CHECK(pacer.take_due(START, RATE).size() == 4);

  size_t sent = 0, resent = 0;
  for (Time now; (now = pacer.next_wake()) <= START + 1s;) {
    resent += pacer.allow_retransmission(now, RATE);
    sent += pacer.take_due(now, RATE).size();
  }
  CHECK(resent * 1200 == doctest::Approx(0.2 * RATE / 8).epsilon(0.05));
  CHECK((sent + resent) * 1200 == doctest::Approx(2.5 * RATE / 8).epsilon(0.01));
  CHECK(pacer.take_due(START + 10s, RATE).size() == 52);  // a long rest counts as 100 ms
}

TEST_CASE("retransmission: a packet is sent again twice, 50 ms apart, within a second") {
  RetransmissionHistory history;
  for (const uint16_t sequence : {65535, 0, 1}) history.remember({.sequence = sequence}, START);
  const auto ask = [&](std::vector<uint16_t> sequences, Time::duration after) {
    std::string answer = history.queue_nacks(sequences, START + after) ? "" : "key frame ";
    while (const auto packet = history.next_retransmission(START + after))
      answer += std::to_string(packet->sequence) + " ";
    return answer;
  };
  CHECK(ask({0, 65535, 0}, 0ms) == "0 65535 ");
  CHECK(ask({0}, 49ms) == "");
  CHECK(ask({0, 2}, 50ms) == "key frame 0 ");
  CHECK(ask({0}, 200ms) == "key frame ");
  CHECK(ask({1}, 1s) == "key frame ");
}

TEST_CASE("retransmission: the history is bounded by packets and by bytes") {
  for (const auto [size, kept] : {std::pair{10, 2048}, {1166, 1683}}) {
    RetransmissionHistory history;
    for (uint16_t sequence = 0; sequence < 3000; ++sequence)
      history.remember({.sequence = sequence, .payload = std::string(size, 'x')}, START);
    const uint16_t oldest = 3000 - kept, gone = oldest - 1;
    CHECK(history.queue_nacks({&oldest, 1}, START));
    CHECK_FALSE(history.queue_nacks({&gone, 1}, START));
  }
}

}
}
