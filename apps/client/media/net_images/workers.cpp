#include "media/net_images/workers.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include <fmt/format.h>
#include <pthread.h>

#include "platform/process_memory.h"

namespace net_images {

struct Workers::State {
  struct Job {
    std::function<void()> run;
    size_t weight = 0;
    std::function<void()> ended{};
  };

  std::string name;
  size_t most_threads;
  std::function<void()> when_idle;

  std::mutex mutex;
  std::condition_variable changed;
  std::vector<Job> jobs;
  size_t threads = 0, waiting = 0;
  std::atomic<size_t> held = 0;  // the weight of the jobs that wait or run
  bool stopped = false;

  Job take_job() {
    const auto lightest = std::ranges::min_element(jobs, {}, &Job::weight);
    Job job = std::move(*lightest);
    jobs.erase(lightest);
    return job;
  }

  void run_thread() {
    using namespace std::chrono_literals;
    std::unique_lock lock(mutex);
    while (true) {
      ++waiting;
      const bool woken = changed.wait_for(lock, 15s, [&] { return stopped || !jobs.empty(); });
      --waiting;
      if (stopped) break;
      const bool last = !woken && threads == 1;
      if (!woken && (!last || !when_idle)) break;
      Job job = woken ? take_job() : Job{when_idle};
      lock.unlock();
      std::exchange(job.run, {})();  // what it holds goes before the lock is taken
      process_memory::collect_thread_heap();
      held -= job.weight;
      if (job.ended) std::exchange(job.ended, {})();
      lock.lock();
      if (last && jobs.empty()) break;
    }
    --threads;
    changed.notify_all();
  }
};

Workers::Workers(std::string name, size_t most_threads, std::function<void()> when_idle)
    : state_(std::make_shared<State>()) {
  state_->name = std::move(name);
  state_->most_threads = most_threads;
  state_->when_idle = std::move(when_idle);
}

Workers::~Workers() {
  stop();
}

void Workers::add(std::function<void()> job, size_t weight, std::function<void()> ended) {
  const std::lock_guard lock(state_->mutex);
  if (state_->stopped) return;
  state_->held += weight;
  state_->jobs.push_back({std::move(job), weight, std::move(ended)});
  if (state_->jobs.size() > state_->waiting && state_->threads < state_->most_threads) {
    std::thread thread([state = state_] { state->run_thread(); });
    constexpr size_t LONGEST_NAME = 15;
    const std::string name = fmt::format("{}{}", state_->name, state_->threads++).substr(0, LONGEST_NAME);
    pthread_setname_np(thread.native_handle(), name.c_str());
    thread.detach();
  }
  state_->changed.notify_one();
}

bool Workers::has_room_for(size_t weight) const {
  constexpr size_t LIGHT = 128 << 10, MOST_HELD = 32 << 20;
  const size_t held = state_->held;
  return weight <= LIGHT || held == 0 || held + weight <= MOST_HELD;
}

void Workers::stop() {
  std::vector<State::Job> dropped;
  std::unique_lock lock(state_->mutex);
  state_->stopped = true;
  dropped.swap(state_->jobs);
  state_->changed.notify_all();
  state_->changed.wait(lock, [&] { return state_->threads == 0; });
}

}
