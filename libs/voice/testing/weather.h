#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <optional>
#include <random>
#include <vector>

#include "voice/session/track.h"

namespace voice::testing {

// What a network does to packets on one way.
struct Weather {
  double loss = 0, duplicate = 0, reorder = 0;  // shares of the packets; a reordered one is held for 30 ms
  std::chrono::milliseconds delay{}, jitter{};  // jitter is uniform and keeps the order
  std::optional<uint32_t> remb;                 // bits a second, which the voice server reports to a sender of video
  uint64_t seed = 1;
};

// One way of one user. The fate of the n-th packet of an SSRC depends on the seed alone.
class Route {
 public:
  void set_weather(const Weather&);
  const Weather& weather() const { return weather_; }

  // When the packet arrives: never, once or twice.
  std::vector<Time> arrivals(uint32_t ssrc, Time sent);

 private:
  Weather weather_;
  std::map<uint32_t, std::mt19937_64> dice_;
  Time last_arrival_;
};

}
