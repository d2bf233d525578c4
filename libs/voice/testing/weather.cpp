/*
 * Works out when packets on a simulated way arrive, with one random generator for each SSRC.
 */
#include "voice/testing/weather.h"

#include <algorithm>

namespace voice::testing {

void Route::set_weather(const Weather& weather) {
  weather_ = weather;
  // Each SSRC starts again from the new seed.
  dice_.clear();
}

std::vector<Time> Route::arrivals(uint32_t ssrc, Time sent) {
  constexpr std::chrono::milliseconds HELD{30};
  auto die = dice_.find(ssrc);
  if (die == dice_.end()) die = dice_.emplace(ssrc, std::mt19937_64(weather_.seed << 32 ^ ssrc)).first;
  const auto share = [&] { return double(die->second() >> 11) * 0x1p-53; };

  // All are drawn for every packet, so that one knob doesn't move the fates that another decides.
  const bool is_lost = share() < weather_.loss;
  const bool is_doubled = share() < weather_.duplicate;
  const bool is_held = share() < weather_.reorder;
  const auto jitter = std::chrono::duration_cast<Time::duration>(weather_.jitter * share());
  if (is_lost) return {};

  // Without delay, packets sent at 0 and 1 ms with jitters of 9 and 2 both arrive at 9. The hold
  // isn't remembered, so later packets can overtake.
  last_arrival_ = std::max(last_arrival_, sent + weather_.delay + jitter);
  return std::vector<Time>(is_doubled ? 2 : 1, is_held ? last_arrival_ + HELD : last_arrival_);
}

}
