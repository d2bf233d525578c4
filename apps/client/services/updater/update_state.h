#pragma once

#include <cstdint>
#include <string>

namespace updater {

struct UpdateState {
  enum Phase : uint8_t { Idle, Checking, UpToDate, Downloading, Installing, Ready, Failed, TakenBack };

  Phase phase = Idle;
  std::string version{};         // Downloading, Installing, Ready; TakenBack: couldn't start here
  uint64_t done = 0, total = 0;  // Downloading: bytes; the total may be 0
  int64_t checked_at = 0;        // UpToDate: Unix milliseconds
  std::string message{};         // Failed: translated

  bool is_busy() const { return phase == Checking || phase == Downloading || phase == Installing; }
};

}
