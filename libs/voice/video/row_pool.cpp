#include "voice/video/row_pool.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include <fmt/format.h>
#include <pthread.h>

namespace voice::video {
namespace {

constexpr uint32_t BAND = 16;
constexpr uint64_t SHARED_FROM_PIXELS = 320 * 240;
constexpr unsigned MOST_THREADS = 8;

struct Job {
  const Rows& work;
  const uint32_t height;
  std::atomic<uint32_t> next_row = 0;
  int helpers = 0;  // under the pool's lock

  void run() {
    for (uint32_t row; (row = next_row.fetch_add(BAND)) < height;) work(row, std::min(row + BAND, height));
  }
};

class Pool {
 public:
  Pool() {
    try {
      for (unsigned index = 1; index < std::min(std::thread::hardware_concurrency(), MOST_THREADS); ++index)
        std::thread([this, index] { help(index); }).detach();
    } catch (const std::system_error&) {
      // Fewer threads are enough: the caller of a job works on it, too.
    }
  }

  void run(Job& job) {
    std::unique_lock lock(mutex_);
    open_jobs_.push_back(&job);
    lock.unlock();
    job_opened_.notify_all();
    job.run();
    lock.lock();
    std::erase(open_jobs_, &job);
    helper_left_.wait(lock, [&] { return job.helpers == 0; });
  }

 private:
  [[noreturn]] void help(unsigned index) {
    pthread_setname_np(pthread_self(), fmt::format("talverno-rows-{}", index).c_str());
    std::unique_lock lock(mutex_);
    for (;;) {
      job_opened_.wait(lock, [&] { return !open_jobs_.empty(); });
      Job& job = *open_jobs_.front();
      ++job.helpers;
      lock.unlock();
      job.run();
      lock.lock();
      std::erase(open_jobs_, &job);
      if (--job.helpers == 0) helper_left_.notify_all();
    }
  }

  std::mutex mutex_;
  std::condition_variable job_opened_, helper_left_;
  std::vector<Job*> open_jobs_;
};

}

void for_rows(uint32_t width, uint32_t height, const Rows& work) {
  Job job{work, height};
  if (uint64_t{width} * height < SHARED_FROM_PIXELS) return job.run();
  static Pool& pool = *new Pool;  // never destroyed: its threads sleep until the program ends
  pool.run(job);
}

}
