#include "voice/video/annex_b.h"

#include <cstring>

#include "voice/video/source.h"

namespace voice::video {
namespace {

constexpr std::string_view START_CODE{"\0\0\1", 3};

// What follows the next start code; null when there is none.
const char* after_start_code(const char* from, const char* end) {
  if (from == end) return nullptr;
  const void* code = memmem(from, end - from, START_CODE.data(), START_CODE.size());
  return code ? static_cast<const char*>(code) + START_CODE.size() : nullptr;
}

}

Result<std::vector<std::string_view>> split_annex_b(std::string_view frame) {
  if (!frame.starts_with(START_CODE) && !frame.starts_with(std::string_view("\0\0\0\1", 4)))
    return std::unexpected(base::Error{"H264 frame is not Annex-B"});
  const char* const end = frame.data() + frame.size();
  std::vector<std::string_view> units;
  for (const char* begin = after_start_code(frame.data(), end); begin;) {
    const char* next = after_start_code(begin, end);
    std::string_view unit(begin, next ? next - START_CODE.size() : end);
    if (next && unit.ends_with('\0')) unit.remove_suffix(1);  // the start code has four bytes
    if (unit.empty()) return std::unexpected(base::Error{"H264 frame contains an empty NAL unit"});
    if (units.size() == MOST_UNITS) return std::unexpected(base::Error{"H264 frame exceeds fragment limit"});
    units.push_back(unit);
    begin = next;
  }
  return units;
}

Result<void> validate_annex_b_frame(std::string_view frame) {
  if (frame.size() > MOST_ENCODED_BYTES) return std::unexpected(base::Error{"H264 frame exceeds the sharing limit"});
  if (const auto units = split_annex_b(frame); !units) return std::unexpected(units.error());
  return {};
}

bool is_h264_keyframe(std::string_view frame) {
  const char* const end = frame.data() + frame.size();
  for (const char* unit = frame.data(); (unit = after_start_code(unit, end)) && unit != end;)
    if (unit_type({unit, end}) == KEY_SLICE) return true;
  return false;
}

}
