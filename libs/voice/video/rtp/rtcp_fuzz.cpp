#include <cstdlib>

#include "voice/video/rtp/rtcp.h"

// Whatever comes: nothing, or bounded feedback whose NACKs survive being written and read again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace voice::video;
  const auto feedback = read_rtcp_feedback({reinterpret_cast<const char*>(bytes), size}, 7);
  if (!feedback) return 0;
  const auto& missing = feedback->nack_sequences;
  if (missing.size() > 128 || feedback->sender_reports.size() > 32) std::abort();
  if (!missing.empty() &&
      !std::ranges::is_permutation(missing, read_rtcp_feedback(build_nack(1, 7, missing), 7).value().nack_sequences))
    std::abort();
  return 0;
}
