/*
 * Carries sound from watched streams into the block that a call is about to play. Each input
 * shares a queue with its owner, and the mix knows it by a weak pointer, so a dropped input simply
 * falls silent. Locks are taken in the order mix, queue, clock; push needs only that of its queue.
 */
#include "voice/stream/mix.h"

#include <algorithm>
#include <utility>

#include "voice/call/engine.h"

namespace voice::stream {
namespace {

constexpr size_t MOST_BLOCKS = 8, BLOCKS_TO_START = 3;
constexpr std::chrono::milliseconds WAY_TO_THE_EAR{40};

}

struct StreamMix::Queue {
  const Volume volume;
  std::mutex mutex;
  std::vector<AudioBlock> blocks;  // with room for all from the start
  bool is_playing = false;

  // Playing starts with 3 blocks waiting and goes on while at least 1 is left. Once the queue runs
  // dry, or is discarded, it takes 3 again, so that uneven arrival doesn't chop the sound.
  std::optional<AudioBlock> take(bool discards) {
    const std::lock_guard lock(mutex);
    std::erase_if(blocks, [&](const AudioBlock& block) { return discards || block.tag.is_stale(); });
    is_playing = blocks.size() >= (is_playing ? 1 : BLOCKS_TO_START);
    if (!is_playing) return {};
    AudioBlock oldest = std::move(blocks.front());
    blocks.erase(blocks.begin());
    return oldest;
  }
};

void StreamMix::Input::push(AudioBlock block) {
  const std::lock_guard lock(queue_->mutex);
  if (queue_->blocks.size() == MOST_BLOCKS) queue_->blocks.erase(queue_->blocks.begin());
  queue_->blocks.push_back(std::move(block));
}

StreamMix::Input StreamMix::add_input(Volume volume) {
  const auto queue = std::make_shared<Queue>(std::move(volume));
  // At most 8 blocks are ever held, so push doesn't allocate under the lock that the mixing thread
  // needs too.
  queue->blocks.reserve(MOST_BLOCKS);
  const std::lock_guard lock(mutex_);
  std::erase_if(queues_, [](const auto& other) { return other.expired(); });
  queues_.push_back(queue);
  return Input(queue);
}

void StreamMix::mix_into(std::optional<Block>& out, bool play, bool stalled, Time now) {
  const std::lock_guard lock(mutex_);
  for (const auto& known : queues_) {
    const auto queue = known.lock();
    if (!queue) continue;
    const float gain = std::min<uint16_t>(*queue->volume, LOUDEST_PERCENT) / 100.f;
    // A muted stream is emptied as well, so that turning it up again doesn't play old sound.
    const auto block = queue->take(!play || stalled || gain == 0);
    if (!block) continue;
    block->tag.report_played(now + WAY_TO_THE_EAR);
    // Without a voice or a stream to play, out stays empty.
    if (!out) out = Block{};
    for (size_t at = 0; at < BLOCK_SAMPLES; ++at)
      (*out)[at] = audio::clamped((*out)[at] + audio::clamped(block->samples[at]) * gain);
  }
}

}
