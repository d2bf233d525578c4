#include "voice/audio/health.h"

#include <fmt/format.h>

#include "base/log.h"

namespace voice::audio {
namespace {

struct Trouble {
  Health::Counter Health::* counter;
  const char* label;
};
constexpr Trouble TROUBLES[] = {
    {&Health::packets_concealed, "packets concealed"},
    {&Health::jitter_resets, "jitter resets"},
    {&Health::late_packets_trimmed, "late packets trimmed"},
    {&Health::late_ticks, "late ticks"},
    {&Health::catch_up_ticks, "catch-up ticks"},
    {&Health::stalls, "stalls (audio flushed)"},
    {&Health::playback_gaps, "playback gaps"},
    {&Health::playback_frames_trimmed, "playback frames trimmed"},
    {&Health::playback_frames_dropped, "playback frames dropped"},
    {&Health::microphone_overruns, "microphone overruns"},
    {&Health::microphone_frames_dropped, "microphone frames dropped"},
};

}

std::optional<std::string> take_summary(Health& health) {
  std::string summary;
  for (const auto& [counter, label] : TROUBLES)
    if (const uint32_t count = (health.*counter).exchange(0))
      summary += fmt::format("{}{} {}", summary.empty() ? "" : ", ", label, count);
  if (summary.empty()) return std::nullopt;
  return summary;
}

void report(Health& health, const char* period) {
  const uint32_t received = health.packets_received.exchange(0), worst_delay = health.worst_tick_delay_ms.exchange(0);
  if (const auto summary = take_summary(health))
    log::warn("voice::health", "voice health ({}, {} packets received): {}; worst tick delay {} ms", period, received,
              *summary, worst_delay);
}

}
