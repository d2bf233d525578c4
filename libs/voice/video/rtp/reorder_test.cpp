/*
 * Drives ReorderBuffer with bare sequence numbers and invented times, so no test waits for a
 * clock. One helper inserts a list and reports a restart, the other drains the buffer into a
 * string that shows order and losses at once.
 */
#include <doctest/doctest.h>

#include "voice/video/rtp/reorder.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;
using Numbers = std::vector<uint16_t>;

const Time START{1h};

// Returns whether the buffer started anew.
bool insert(ReorderBuffer& buffer, const Numbers& sequences, Time at = START, size_t size = 1) {
  bool has_restarted = false;
  for (const uint16_t sequence : sequences)
    has_restarted |= buffer.insert({.sequence = sequence, .payload = std::string(size, 'x')}, at);
  return has_restarted;
}

std::string drained(ReorderBuffer& buffer, Time at = START) {
  std::string all;
  while (const auto next = buffer.next_in_order(at))
    all += (next->follows_loss ? "lost " : "") + std::to_string(next->packet.sequence) + " ";
  return all;
}

TEST_CASE("reorder: packets come out once and in order, across the wrap") {
  ReorderBuffer buffer;
  // The second 1 is a duplicate. The hole at 0 holds back 1 until the next insert.
  insert(buffer, {65534, 1, 1, 65535});
  CHECK(drained(buffer) == "65534 65535 ");
  insert(buffer, {65535, 0});
  CHECK(drained(buffer) == "0 1 ");
}

TEST_CASE("reorder: a hole is asked for three times, then given up; its late packet lengthens the wait") {
  ReorderBuffer buffer;
  insert(buffer, {10, 12});
  std::vector<int> asked_at;
  for (int ms = 0; ms < 120; ++ms)
    if (buffer.take_nacks(START + 1ms * ms) == Numbers{11}) asked_at.push_back(ms);
  // The first request waits 10 ms in case of mere reordering, the others 40 ms each. A fourth at
  // 130 would come after the hold of 120.
  CHECK(asked_at == std::vector{10, 50, 90});
  CHECK(drained(buffer, START + 119ms) == "10 ");
  CHECK(drained(buffer, START + 120ms) == "lost 12 ");

  insert(buffer, {11}, START + 200ms);
  CHECK(drained(buffer, START + 200ms) == "");
  // Packet 11 came 200 ms after its hole was noticed, and 40 ms of margin are added. It is not
  // handed out, since 12 has already left.
  CHECK(buffer.hold() == 240ms);
}

TEST_CASE("reorder: one message asks for 64 packets, the next follows after 20 ms") {
  ReorderBuffer buffer;
  insert(buffer, {0, 66});
  CHECK(buffer.take_nacks(START + 10ms).size() == 64);
  CHECK(buffer.take_nacks(START + 29ms).empty());
  // Numbers 1 to 64 were asked for 20 ms ago and must wait for 40, so 65 is alone.
  CHECK(buffer.take_nacks(START + 30ms) == Numbers{65});
}

TEST_CASE("reorder: a jump, a huge packet or too many bytes start it anew") {
  ReorderBuffer buffer;
  CHECK_FALSE(insert(buffer, {0, 2047}));
  // Nothing has been drained, so the window still starts at 0 and 2048 is the first number outside
  // it.
  CHECK(insert(buffer, {2048}));
  CHECK(drained(buffer) == "2048 ");

  CHECK(insert(buffer, {2049}, START, 4097));
  insert(buffer, {2050});
  CHECK(drained(buffer) == "2050 ");

  Numbers behind_a_hole(640);
  std::iota(behind_a_hole.begin(), behind_a_hole.end(), 2052);
  // 640 times 4096 is exactly the limit of 2,621,440 bytes, so one more byte is too much. Number
  // 3000 is well within reach, which leaves the bytes as the cause.
  CHECK_FALSE(insert(buffer, behind_a_hole, START, 4096));
  CHECK(insert(buffer, {3000}));
}

TEST_CASE("reorder: a replayed packet from far away doesn't lock the stream out") {
  ReorderBuffer buffer;
  insert(buffer, {5000, 1000, 5001});
  CHECK(drained(buffer) == "5000 5001 ");
  insert(buffer, {30000});
  drained(buffer);
  // After 30000 these numbers lie far behind. 5002 is dropped as a possible stray, and 5003
  // restarts the buffer.
  CHECK(insert(buffer, {5002, 5003, 5004}));
  CHECK(drained(buffer) == "5003 5004 ");
}

}
}
