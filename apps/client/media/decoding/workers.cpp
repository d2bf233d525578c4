#include "media/decoding/workers.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

#include <pthread.h>

#include "media/decoding/budget.h"
#include "media/fairness/fair_queue.h"
#include "platform/process_memory.h"

namespace decoding {
namespace {

thread_local const void* own_workers = nullptr;  // the State that this thread works for, if any

}

struct Workers::State {
  using Queue = media::FairQueue<Job>;

  std::mutex mutex;
  std::condition_variable changed;
  Queue queue{ALL_MEMORY, RESERVED_MEMORY};
  struct Held {
    size_t jobs = 0, bytes = 0;
  };
  std::unordered_map<media::Owner, Held> held;  // what the waiting and running jobs hold
  std::function<void()> when_idle;
  size_t threads = 0, waiting = 0;
  bool stopped = false;

  // When a thread ends, whatever is still alive in its heap keeps much more memory from being freed. So idle threads
  // stay for some minutes, instead of ending and starting again every few pictures.
  void run_thread() {
    using namespace std::chrono_literals;
    constexpr int MOST_RESTS = 5;
    int rests = 0;
    own_workers = this;
    std::unique_lock lock(mutex);
    while (true) {
      std::optional<Queue::Turn> turn;
      ++waiting;
      const bool woken = changed.wait_for(lock, rests == 0 ? 15s : 60s, [&] {
        if (!stopped) turn = queue.next();
        return stopped || turn;
      });
      --waiting;
      if (stopped) break;
      if (woken) {
        rests = 0;
        run(*turn, lock);
        continue;
      }
      if (++rests == MOST_RESTS) break;
      const auto work = when_idle;
      lock.unlock();
      if (work) work();
      process_memory::give_back_thread_heap();  // other threads have freed this one's pictures meanwhile
      lock.lock();
    }
    --threads;
    changed.notify_all();
  }

  // Called with the lock held, and returns with it held.
  void run(Queue::Turn& turn, std::unique_lock<std::mutex>& lock) {
    lock.unlock();
    const size_t needed = turn.job.run(turn.room);
    const bool is_done = needed <= turn.room;
    if (is_done) {
      turn.job.run = {};  // frees what the job holds before the lock is taken
      process_memory::collect_thread_heap();
    }
    lock.lock();
    if (!turn.job.keeps_memory) queue.end(turn.owner, turn.room);
    changed.notify_all();
    const size_t weight = turn.job.weight;
    if (!is_done && !stopped) {
      turn.room = needed;
      return queue.add(std::move(turn), weight);
    }
    if (const auto share = held.find(turn.owner); (share->second.jobs -= 1) == 0)
      held.erase(share);
    else
      share->second.bytes -= weight;
    if (!turn.job.ended) return;
    lock.unlock();
    std::exchange(turn.job.ended, {})();
    lock.lock();
  }
};

Workers::Workers() : state_(std::make_shared<State>()) {}

Workers::~Workers() {
  stop();
}

void Workers::when_idle(std::function<void()> work) {
  const std::lock_guard lock(state_->mutex);
  state_->when_idle = std::move(work);
}

void Workers::add(Job job) {
  constexpr size_t MOST_THREADS = ALL_MEMORY / FIRST_MEMORY;  // memory runs out before threads do
  const std::lock_guard lock(state_->mutex);
  if (state_->stopped) return;
  State::Held& held = state_->held[job.owner];
  ++held.jobs;
  held.bytes += job.weight;
  const size_t weight = job.weight, memory = job.memory;
  const media::Owner owner = job.owner;
  state_->queue.add({owner, memory, std::move(job)}, weight);
  if (state_->queue.size() > state_->waiting && state_->threads < MOST_THREADS) {
    ++state_->threads;
    std::thread thread([state = state_] { state->run_thread(); });
    pthread_setname_np(thread.native_handle(), "talverno-decode");
    thread.detach();
  }
  state_->changed.notify_one();
}

std::shared_ptr<const void> Workers::reserve(media::Owner owner, size_t memory) {
  struct Room {
    std::shared_ptr<State> state;
    media::Owner owner;
    size_t memory;
    std::atomic<bool> is_granted = false;

    ~Room() {
      if (!is_granted) return;
      const std::lock_guard lock(state->mutex);
      state->queue.end(owner, memory);
      state->changed.notify_all();
    }
  };
  constexpr std::chrono::seconds LONGEST_WAIT{20};
  const auto room = std::make_shared<Room>(state_, owner, memory);
  const auto grant = [room](size_t) {
    room->is_granted = true;
    return size_t();
  };
  add({.owner = owner, .memory = memory, .run = grant, .keeps_memory = true});
  std::unique_lock lock(state_->mutex);
  state_->changed.wait_for(lock, LONGEST_WAIT, [&] { return room->is_granted || state_->stopped; });
  return room->is_granted ? room : nullptr;
}

bool Workers::has_room_for(media::Owner owner, size_t weight) const {
  constexpr size_t LIGHT = 128 << 10, MOST_HELD = 16 << 20;
  const std::lock_guard lock(state_->mutex);
  const auto held = state_->held.find(owner);
  return weight <= LIGHT || held == state_->held.end() || held->second.bytes + weight <= MOST_HELD;
}

void Workers::stop() {
  std::vector<Job> dropped;  // destroyed after the lock is released
  std::unique_lock lock(state_->mutex);
  state_->stopped = true;
  dropped = state_->queue.take_waiting();
  state_->changed.notify_all();
  const size_t own = own_workers == state_.get();  // 1 on our own thread, whose job held the last reference to us
  state_->changed.wait(lock, [&] { return state_->threads == own; });
}

}
