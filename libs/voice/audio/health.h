#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>

namespace voice::audio {

// The trouble that the sound of one call has had since the last report. Any thread counts.
struct Health {
  using Counter = std::atomic<uint32_t>;

  Counter packets_concealed, jitter_resets, late_packets_trimmed;
  Counter late_ticks, catch_up_ticks, stalls;
  Counter playback_gaps, playback_frames_trimmed, playback_frames_dropped;
  Counter microphone_overruns, microphone_frames_dropped;

  Counter packets_received, worst_tick_delay_ms;  // no trouble by themselves
};

// "packets concealed 3, late ticks 1"; none: no trouble. Those counters begin anew.
std::optional<std::string> take_summary(Health&);

// A warning in the log if there was trouble in that `period`. All counters begin anew.
void report(Health&, const char* period);

}
