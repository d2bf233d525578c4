#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>

namespace voice::audio {

// Counts what went wrong with the sound of one call since the last report. For any thread.
struct Health {
  using Counter = std::atomic<uint32_t>;

  Counter packets_concealed, jitter_resets, late_packets_trimmed;
  Counter late_ticks, catch_up_ticks, stalls;
  Counter playback_gaps, playback_frames_trimmed, playback_frames_dropped;
  Counter microphone_overruns, microphone_frames_dropped;

  Counter packets_received, worst_tick_delay_ms;  // no trouble by themselves
};

// Returns, for example, "packets concealed 3, late ticks 1". None: no trouble. Resets the counters that it names.
std::optional<std::string> take_summary(Health&);

// Logs a warning if there was trouble in that `period`. Resets all counters.
void report(Health&, const char* period);

}
