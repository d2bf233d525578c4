/*
 * Compares RTCP reading and writing, the reception statistics and the transport feedback with
 * packets spelled in hex. Compounds are joined from built and handwritten packets, and mostly read
 * for SSRC 7. The reception and transport feedback tests pass in their own times, so the delays in
 * the expected bytes are exact.
 */
#include <doctest/doctest.h>

#include "voice/testing/bytes.h"
#include "voice/transport/wire.h"
#include "voice/video/rtp/reception.h"
#include "voice/video/rtp/rtcp.h"
#include "voice/video/rtp/transport_feedback.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;
using testing::bytes;

const Time START{1h};
// A report of SSRC 7 without blocks, 28 bytes long. It serves as a valid first packet wherever a
// compound is needed, and its RTP time 15F90 is 90,000.
const std::string SENDERS_REPORT = bytes("80C8 0006 00000007 1122334455667788 00015F90 00000000 00000000");

TEST_CASE("rtcp: a compound packet gives what concerns one SSRC") {
  const ReportBlock blocks[] = {{.ssrc = 7, .fraction_lost = 20}, {.ssrc = 8, .fraction_lost = 99}, {.ssrc = 7}};
  // The padded packet has to stand last, as padding anywhere else is malformed.
  const std::string compound = build_receiver_report(1, blocks) + SENDERS_REPORT +
                               bytes("81CD 0004 00000001 00000007 FFFF 8001 0000 0000") +          // NACK
                               bytes("81CE 0002 00000001 00000008") +                              // PLI
                               bytes("8FCE 0005 00000001 00000000 52454D42 01 05E848 00000007") +  // 250,000
                               bytes("8FCE 0005 00000001 00000000 52454D42 01 09E848 00000007") +  // 500,000
                               bytes("A0CA 0001 00000004");                                        // padded SDES
  const RtcpFeedback feedback = read_rtcp_feedback(compound, 7).value();
  // The first entry names 65535 and, through bits 0 and 15 of its mask, 0 and 15. The second entry
  // names 0 again, which must not appear twice.
  CHECK(feedback.nack_sequences == std::vector<uint16_t>{65535, 0, 15});
  // The highest of the two blocks about SSRC 7; the 99 belongs to SSRC 8.
  CHECK(feedback.fraction_lost == 20);
  // In 05E848 the top six bits are the exponent 1 and the other 18 the mantissa 125,000, which
  // doubled is 250,000. 09E848 has exponent 2, and the lower bitrate wins.
  CHECK(feedback.remb_bitrate == 250'000);
  CHECK_FALSE(feedback.picture_loss);
  CHECK(feedback.sender_reports.at(0).ntp == 0x1122334455667788);
  CHECK(feedback.sender_reports.at(0).rtp == 90'000);

  const RtcpFeedback other = read_rtcp_feedback(compound, 8).value();
  CHECK((other.picture_loss && other.nack_sequences.empty() && !other.remb_bitrate));
}

TEST_CASE("rtcp: a key frame can be asked of several at once") {
  const std::string request = bytes("84CE 0006 00000001 00000000 00000007 01000000 00000008 02000000");
  CHECK(read_rtcp_feedback(request, 7).value().picture_loss);
  CHECK(read_rtcp_feedback(request, 8).value().picture_loss);
  // This is the second word of the first entry, which must not be taken for an SSRC.
  CHECK_FALSE(read_rtcp_feedback(request, 0x01000000).value().picture_loss);
}

TEST_CASE("rtcp: one malformed packet spoils the compound") {
  for (const char* bad : {
           "81CE",                                                     // cut
           "41CE 0002 00000001 00000007",                              // version 1
           "8165 0002 00000001 00000007",                              // RTP
           "81CE 0003 00000001 00000007",                              // longer than the datagram
           "81CE 0003 00000001 00000007 00000000",                     // a long PLI
           "81CD 0002 00000001 00000007",                              // a NACK of nothing
           "81CD 0001 00000001",                                       // no media SSRC
           "81C9 0001 00000001",                                       // a block is missing
           "A0CA 0001 00000004 80C9 0001 00000001",                    // padding in the middle
           "A0CA 0001 00000008",                                       // more padding than body
           "84CE 0003 00000001 00000000 00000007",                     // half an entry
           "8FCE 0005 00000001 00000000 52454D42 02 000001 00000007",  // an SSRC is missing
           "8FCE 0005 00000001 00000000 52454D42 01 800001 00000007",  // 2 to the 32nd
       }) {
    INFO(std::string(bad));
    // The good report in front shows that what was already read is thrown away too.
    CHECK_FALSE(read_rtcp_feedback(SENDERS_REPORT + bytes(bad), 7));
  }
}

TEST_CASE("rtcp: what a flood asks for is bounded") {
  std::string flood;
  for (uint16_t count = 0; count < 200; ++count) flood += SENDERS_REPORT + build_nack(1, 7, {&count, 1});
  const RtcpFeedback feedback = read_rtcp_feedback(flood, 7).value();
  // What exceeds the bounds is ignored and does not make the compound malformed.
  CHECK(feedback.nack_sequences.size() == 128);
  CHECK(feedback.sender_reports.size() == 32);
}

TEST_CASE("rtcp: requests are written as the standard says") {
  const uint16_t missing[] = {100, 101, 103, 116, 117, 118};
  CHECK(build_nack(1, 7, missing) == bytes("81CD 0004 00000001 00000007 0064 8005 0075 0001"));
  CHECK(build_picture_loss(1, 7) == bytes("81CE 0002 00000001 00000007"));
}

TEST_CASE("reception: a report counts wraps, loss, jitter and the time since the sender's") {
  Reception reception;
  CHECK_FALSE(reception.take_report(7, START));
  reception.record_packet(65535, 0, START);
  reception.record_packet(2, 9000, START + 110ms);
  reception.record_sender_report(read_rtcp_feedback(SENDERS_REPORT)->sender_reports[0], START);
  const ReportBlock block = reception.take_report(7, START + 500ms).value();
  // From 65535 to 2 four packets were expected and two came, so the fraction is 2 * 256 / 4 = 80
  // in hex. The second packet came 9900 ticks after the first with 9000 on its timestamp; the
  // difference of 900, divided by 16, is a jitter of 56, or 38 in hex. Half a second is 8000 in
  // units of 1/65536.
  CHECK(build_receiver_report(1, {&block, 1}) ==
        bytes("81C9 0007 00000001 00000007 80 000002 00010002 00000038 33445566 00008000"));

  reception.record_packet(40000, 0, START);  // a jump counts only when the next packet confirms it
  CHECK(reception.take_report(7, START)->highest_sequence == 0x10002);
  // This confirms the jump and starts the counts afresh at 40001, without the earlier wrap. The
  // copy after it makes two received where one was expected, hence the loss of -1.
  reception.record_packet(40001, 0, START);
  reception.record_packet(40001, 0, START);
  CHECK(reception.take_report(7, START)->highest_sequence == 40001);
  CHECK(reception.take_report(7, START)->lost == -1);
}

TEST_CASE("transport feedback: tells which packets came, and when") {
  TransportFeedback arrivals;
  arrivals.record_arrival(9, START);
  // Reports packet 9, so that its second arrival below must not be reported again.
  arrivals.build_feedback(1, START);
  for (const auto [sequence, ms] : {std::pair{10, 250}, {11, 251}, {14, 252}, {13, 253}, {11, 254}, {9, 255}})
    arrivals.record_arrival(sequence, START + 1ms * ms);
  // Base 10 and count 5 cover 10 to 14, with 12 missing. The reference 3 is 192 ms after the first
  // arrival, and E8 adds 232 quarters of a millisecond, which gives 250. Packet 14 came 1 ms
  // before 13, so its step is negative: FFFC. The repeated 11 keeps its first time.
  CHECK(arrivals.build_feedback(1, START + 300ms) ==
        bytes("8FCD 0006 00000001 00000000 000A 0005 000003 01 D460 E8 04 08 FFFC 00"));
  CHECK_FALSE(arrivals.build_feedback(1, START + 300ms));
}

TEST_CASE("transport feedback: 256 packets to a message; after a jump or a second's rest it begins afresh") {
  TransportFeedback arrivals;
  // The word at offset 12 holds the base sequence in its upper half and the packet count in its
  // lower.
  const auto base_and_count = [&](Time now) { return read_u32(arrivals.build_feedback(1, now).value(), 12); };
  for (int count = 0; count < 300; ++count) arrivals.record_arrival(65500 + count, START);
  // The suffix is needed because 65500 shifted by 16 doesn't fit a signed int.
  CHECK(base_and_count(START) == (65500u << 16 | 256));
  // 65500 + 256 wraps to 220, and 44 of the 300 remain.
  CHECK(base_and_count(START) == (220 << 16 | 44));
  arrivals.record_arrival(3000, START);
  CHECK(base_and_count(START) == (3000 << 16 | 1));
  arrivals.record_arrival(3001, START);
  // Packet 3001 was still unreported, but after more than a second it is dropped.
  CHECK_FALSE(arrivals.build_feedback(1, START + 1001ms));
  arrivals.record_arrival(5, START + 1001ms);
  CHECK(base_and_count(START + 1001ms) == (5 << 16 | 1));
}

}
}
