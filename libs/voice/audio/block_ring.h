#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "voice/audio/block.h"

namespace voice::audio {

// Carries blocks from one thread to another. The first only pushes, the second calls everything else. Neither ever
// waits.
class BlockRing {
 public:
  explicit BlockRing(size_t capacity) : slots_(capacity) {}

  bool push(const Block& block) {  // false: full
    const size_t pushed = pushed_.load(std::memory_order_relaxed);
    if (pushed - popped_.load(std::memory_order_acquire) == slots_.size()) return false;
    slots_[pushed % slots_.size()] = block;
    pushed_.store(pushed + 1, std::memory_order_release);
    return true;
  }

  std::optional<Block> pop() {
    if (size() == 0) return std::nullopt;
    const size_t popped = popped_.load(std::memory_order_relaxed);
    std::optional<Block> block = slots_[popped % slots_.size()];
    popped_.store(popped + 1, std::memory_order_release);
    return block;
  }

  void clear() { popped_.store(pushed_.load(std::memory_order_acquire), std::memory_order_release); }
  size_t size() const { return pushed_.load(std::memory_order_acquire) - popped_.load(std::memory_order_relaxed); }

 private:
  std::vector<Block> slots_;
  std::atomic<size_t> pushed_ = 0, popped_ = 0;
};

}
