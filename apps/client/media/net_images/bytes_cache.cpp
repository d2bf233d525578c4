/*
 * Holds downloaded files by key, along with loads under way and recent failures. A caller that
 * gets nothing from ask() loads the file and reports through answer(); until then others see it as
 * pending. One mutex guards the entries, while the time of the newest connection is shared by all
 * caches in the process. Old files go by age in sweep(), or by total size after an answer.
 */
#include "media/net_images/bytes_cache.h"

#include <algorithm>
#include <atomic>
#include <utility>
#include <vector>

namespace net_images {
namespace {

using namespace std::chrono_literals;

constexpr auto IDLE = 30s, PAUSE_AFTER_FAILURE = 30s;
// Clearing goes well below the limit, so that the next file doesn't trigger it again at once.
constexpr size_t MOST_BYTES = 48 << 20, BYTES_AFTER_SWEEP = 36 << 20;

std::atomic<BytesCache::Clock::time_point> newest_connection;

template <class Entry> const toolkit::Bytes* ready(const Entry& entry) {
  return std::get_if<toolkit::Bytes>(&entry.what);
}

}

void forget_failures() {
  newest_connection = BytesCache::Clock::now();
}

std::optional<toolkit::BytesLoad> BytesCache::ask(const std::string& key, Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  // A new key starts as a failure whose pause is just over, so first loads and retries take the
  // same path below.
  Entry& entry = entries_.try_emplace(key, Entry{toolkit::LoadFailed{}, now - PAUSE_AFTER_FAILURE}).first->second;
  const bool is_old = now - entry.used >= PAUSE_AFTER_FAILURE || entry.used < newest_connection.load();
  if (std::holds_alternative<toolkit::LoadFailed>(entry.what) && is_old) {
    // Marked as pending under the same lock, so that a second caller doesn't start the load too.
    entry = {toolkit::Pending{}, now};
    return {};
  }
  // A failure keeps its time. If asking renewed it, a file asked for in every frame would never be
  // tried again; so one that failed at 0 s is retried at 30 s.
  if (!std::holds_alternative<toolkit::LoadFailed>(entry.what)) entry.used = now;
  return std::visit([](const auto& what) -> toolkit::BytesLoad { return what; }, entry.what);
}

bool BytesCache::keep_if_awaited(const std::string& key, Clock::time_point now) {
  constexpr auto BETWEEN_FRAMES = 10s;  // at most, in a visible window
  const std::lock_guard lock(mutex_);
  const auto found = entries_.find(key);
  if (found == entries_.end() || !std::holds_alternative<toolkit::Pending>(found->second.what)) return false;
  if (now - found->second.used < BETWEEN_FRAMES) return true;
  entries_.erase(found);
  return false;
}

bool BytesCache::answer(const std::string& key, Answer answer, Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  const auto found = entries_.find(key);
  const bool wanted = found != entries_.end() && std::holds_alternative<toolkit::Pending>(found->second.what);
  if (wanted) {
    std::visit([&](auto& what) { found->second.what = std::move(what); }, answer);
    // Starts the pause of a failure, and makes a file the newest for the budget.
    found->second.used = now;
  }
  keep_within_budget();
  return wanted;
}

void BytesCache::forget(const std::string& key) {
  const std::lock_guard lock(mutex_);
  entries_.erase(key);
}

void BytesCache::forget_ready(const std::string& key) {
  const std::lock_guard lock(mutex_);
  if (const auto found = entries_.find(key); found != entries_.end() && ready(found->second)) entries_.erase(found);
}

void BytesCache::forget_all() {
  const std::lock_guard lock(mutex_);
  entries_.clear();
}

void BytesCache::sweep(Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  // Failures stay, since removing one would end its pause early.
  std::erase_if(entries_, [&](const auto& each) { return ready(each.second) && now - each.second.used >= IDLE; });
}

size_t BytesCache::byte_size() const {
  const std::lock_guard lock(mutex_);
  return ready_bytes();
}

// The caller must hold the mutex, which can't be locked twice by one thread.
size_t BytesCache::ready_bytes() const {
  size_t sum = 0;
  for (const auto& [key, entry] : entries_)
    if (const auto* file = ready(entry)) sum += file->data->size();
  return sum;
}

void BytesCache::keep_within_budget() {
  size_t sum = ready_bytes();
  if (sum <= MOST_BYTES) return;
  std::vector<decltype(entries_)::iterator> files;
  for (auto each = entries_.begin(); each != entries_.end(); ++each)
    if (ready(each->second)) files.push_back(each);
  std::ranges::sort(files, {}, [](const auto& each) { return each->second.used; });
  // The sum is over the limit, so there is at least one file to pop.
  files.pop_back();  // the newest stays however big it is; otherwise it would be fetched again and again
  for (const auto& each : files) {
    // Five files of 10 MB make 50 MB, so the two oldest go and 30 MB remain.
    if (sum <= BYTES_AFTER_SWEEP) return;
    sum -= ready(each->second)->data->size();
    entries_.erase(each);
  }
}

}
