#include "voice/video/decoder.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

#include <pthread.h>

#include "base/log.h"
#include "voice/video/annex_b.h"
#include "voice/video/decoding.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr size_t MOST_WAITING = 16, MOST_WAITING_BYTES = 16 << 20;

struct Waiting {
  Frame frame;
  Time since;
};

}

struct Decoder::State {
  const std::shared_ptr<PictureSlot> slot;
  std::optional<Decoding> decoding;

  std::mutex mutex;
  std::condition_variable changed;
  std::deque<Waiting> queue;
  size_t queued_bytes = 0;
  std::stop_source ending;
  Time::duration latency{};
  std::optional<UserId> key_frame_wish;

  std::thread thread;

  void run() {
    pthread_setname_np(pthread_self(), "talverno-decode");  // the system takes 15 letters
    std::unique_lock lock(mutex);
    for (;;) {
      changed.wait(lock, [&] { return ending.stop_requested() || !queue.empty(); });
      if (ending.stop_requested()) break;
      const Waiting next = std::move(queue.front());
      queue.pop_front();
      queued_bytes -= next.frame.annex_b.capacity();
      const bool has_more = !queue.empty();
      lock.unlock();

      const Time start = Clock::now();
      const bool is_decoded = decoding->decode(next.frame, {start - next.since, has_more}, start);
      const Time::duration took = std::min<Time::duration>(Clock::now() - start, 100ms);

      lock.lock();
      latency = std::max(took, latency * 99 / 100);
      if (!is_decoded) key_frame_wish = next.frame.user;
      // Frames don't get old while a decoder starts for the key frame before them.
      if (next.frame.is_key)
        for (Waiting& other : queue) other.since = Clock::now();
    }
    decoding.reset();  // on the thread that opened its decoder
  }
};

Decoder::Decoder(std::shared_ptr<PictureSlot> slot, DecoderSetup setup) : state_(new State{.slot = std::move(slot)}) {
  state_->decoding.emplace(*state_->slot, std::move(setup.open_hardware), std::move(setup.open_software),
                           std::move(setup.room), state_->ending.get_token());
  try {
    if (setup.has_thread) state_->thread = std::thread(&State::run, state_.get());
  } catch (const std::system_error& refusal) {  // then submit() decodes
    log::warn("voice::video", "Could not start the video decoder thread: {}", refusal.what());
  }
}

Decoder::~Decoder() {
  if (!state_->thread.joinable()) return;
  {
    const std::lock_guard lock(state_->mutex);
    state_->ending.request_stop();
  }
  state_->changed.notify_one();
  state_->thread.join();
}

bool Decoder::submit(Frame frame, Time now) {
  State& state = *state_;
  if (frame.annex_b.size() > MOST_FRAME_BYTES) return false;
  if (!state.thread.joinable()) {
    if (!state.decoding->decode(frame, {}, now)) state.key_frame_wish = frame.user;
    return true;
  }
  {
    const std::lock_guard lock(state.mutex);
    if (state.queue.size() == MOST_WAITING || state.queued_bytes + frame.annex_b.capacity() > MOST_WAITING_BYTES)
      return false;
    state.queued_bytes += frame.annex_b.capacity();
    state.queue.push_back({std::move(frame), Clock::now()});
  }
  state.changed.notify_one();
  return true;
}

uint64_t Decoder::pictures() const {
  return state_->slot->counters().frames;
}

Time::duration Decoder::latency() const {
  const std::lock_guard lock(state_->mutex);
  return state_->latency;
}

std::optional<UserId> Decoder::take_key_frame_wish() {
  const std::lock_guard lock(state_->mutex);
  return std::exchange(state_->key_frame_wish, {});
}

}
