#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "media/fairness/owner.h"

namespace media {

// Shares out room of any kind among owners who wait for it. One owner never gets all of it: a reserve stays for the
// others. Nor can several use it up: an owner who already has some gets at most half of what the others leave. The next
// turn goes to the owner with the least room, among equals to the one whose last turn is longest ago, and there to the
// lightest job.
template <class Job> class FairQueue {
 public:
  FairQueue(size_t room, size_t reserve) : room_(room), most_of_one_(room - reserve) {}

  struct Turn {
    Owner owner{};
    size_t room = 1;  // at most everything except the reserve
    Job job;
  };

  void add(Turn turn, size_t weight = 0) {
    Lane& lane = lanes_[turn.owner];
    lane.waiting.emplace(weight, std::move(turn));
    ++size_;
  }

  // The next turn for which there is room. It keeps that room until end().
  std::optional<Turn> next() {
    Lane* chosen = nullptr;
    typename Waiting::iterator place;
    for (auto& [owner, lane] : lanes_) {
      if (chosen && std::pair(chosen->taken, chosen->served) <= std::pair(lane.taken, lane.served)) continue;
      const size_t free = std::min(room_ - taken_, std::max(most_for(lane), lane.taken) - lane.taken);
      const auto fitting =
          std::ranges::find_if(lane.waiting, [&](const auto& each) { return each.second.room <= free; });
      if (fitting == lane.waiting.end()) continue;
      chosen = &lane;
      place = fitting;
    }
    if (!chosen) return {};
    Turn turn = std::move(place->second);
    chosen->waiting.erase(place);
    chosen->taken += turn.room;
    chosen->served = ++turns_;
    taken_ += turn.room;
    --size_;
    return turn;
  }

  void end(Owner owner, size_t room) {
    const auto lane = lanes_.find(owner);
    lane->second.taken -= room;
    taken_ -= room;
    if (lane->second.taken == 0 && lane->second.waiting.empty()) lanes_.erase(lane);
  }

  size_t size() const { return size_; }  // turns that wait

  // Whether somebody else would have a turn if this owner gave back so much room.
  bool holds_up_others(Owner owner, size_t room) const {
    return std::ranges::any_of(lanes_, [&](const auto& each) {
      const Lane& lane = each.second;
      const size_t free = std::min(room_ - taken_ + room, std::max(most_for(lane), lane.taken) - lane.taken);
      const auto fits = [&](const auto& waiting) { return waiting.second.room <= free; };
      return each.first != owner && std::ranges::any_of(lane.waiting, fits);
    });
  }

  std::vector<Job> take_waiting() {
    std::vector<Job> jobs;
    for (auto& [owner, lane] : lanes_) {
      for (auto& [weight, turn] : lane.waiting) jobs.push_back(std::move(turn.job));
      lane.waiting.clear();
    }
    size_ = 0;
    return jobs;
  }

 private:
  using Waiting = std::multimap<size_t, Turn>;  // by weight
  struct Lane {
    Waiting waiting;
    size_t taken = 0;
    uint64_t served = 0;
  };

  size_t most_for(const Lane& lane) const {
    const size_t left = room_ - (taken_ - lane.taken);
    return lane.taken == 0 ? most_of_one_ : std::min(most_of_one_, (left + 1) / 2);
  }

  const size_t room_, most_of_one_;
  std::map<Owner, Lane> lanes_;  // for each owner who waits or has room
  size_t taken_ = 0, size_ = 0;
  uint64_t turns_ = 0;
};

}
