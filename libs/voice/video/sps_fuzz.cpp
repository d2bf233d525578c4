#include <cstdlib>

#include "voice/video/annex_b.h"
#include "voice/video/rtp/packets.h"
#include "voice/video/sps.h"

// Whatever comes: an error, or a frame that needs no second rewrite and travels in packets with its units unchanged.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace voice::video;
  const std::string frame = std::string("\0\0\0\1\x67", 5).append(reinterpret_cast<const char*>(bytes), size);
  coded_size(std::string_view(frame).substr(4));
  const auto rewritten = rewrite_h264_sps(frame);
  if (!rewritten) return 0;
  if (rewrite_h264_sps(*rewritten).value() != *rewritten) std::abort();

  const auto packets = packetize_h264_frame(*rewritten, 0).value();
  Depacketizer depacketizer;
  std::optional<std::string> received;
  for (const Packet& packet : packets) received = depacketizer.take(packet);
  if (split_annex_b(received.value()).value() != split_annex_b(*rewritten).value()) std::abort();
  return 0;
}
