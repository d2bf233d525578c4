#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "voice/audio/block.h"
#include "voice/session/track.h"
#include "voice/stream/presentation.h"

namespace voice::stream {

struct AudioBlock {
  Block samples{};
  PresentationTag tag;
};

// Watched streams are heard through the call: their threads put blocks in, and the call's thread adds them to the
// voices.
class StreamMix {
  struct Queue;

 public:
  using Volume = std::shared_ptr<const std::atomic<uint16_t>>;  // in percent

  // One stream's way in. It may outlive the mix. Dropping it drops what it has queued.
  class Input {
   public:
    void push(AudioBlock);  // of more than 8, the oldest is lost

   private:
    friend StreamMix;
    explicit Input(std::shared_ptr<Queue> queue) : queue_(std::move(queue)) {}
    std::shared_ptr<Queue> queue_;
  };

  Input add_input(Volume);

  // Every 20 ms. What waits is dropped when the block is not to be played, and after a stall.
  void mix_into(std::optional<Block>&, bool play, bool stalled, Time now = std::chrono::steady_clock::now());

 private:
  std::mutex mutex_;
  std::vector<std::weak_ptr<Queue>> queues_;
};

}
