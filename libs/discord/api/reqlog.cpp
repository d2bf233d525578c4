#include "discord/api/reqlog.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <ranges>

namespace discord::reqlog {
namespace {

using std::chrono::steady_clock, std::chrono::system_clock, std::chrono::milliseconds;
using namespace std::chrono_literals;

constexpr size_t MOST_ENTRIES = 2000;

std::atomic<bool> recording;
std::atomic<uint64_t> latest;

struct Log {
  std::mutex mutex;
  std::deque<LogEntry> entries;  // newest last
};
Log& the_log() {
  static Log& log = *new Log;  // media threads may still finish a request when the program ends
  return log;
}

milliseconds since(steady_clock::time_point moment) {
  return std::chrono::duration_cast<milliseconds>(steady_clock::now() - moment);
}

// An address without its private parts: queries, and the tokens in some routes.
std::string public_part(std::string_view address) {
  if (address.starts_with("https://")) address.remove_prefix(8);
  std::string part(address.substr(0, address.find_first_of("?#")));
  for (const std::string_view route : {"/webhooks/", "/interactions/"}) {
    const size_t id = part.find(route);
    const size_t token = id == part.npos ? id : part.find('/', id + route.size());
    if (token != part.npos) part.replace(token + 1, part.find('/', token + 1) - token - 1, ":token");
  }
  if (const size_t gifts = part.find("/gift-codes/"); gifts != part.npos)
    part.replace(gifts + 12, part.find('/', gifts + 12) - gifts - 12, ":code");
  return part;
}

uint64_t add(LogEntry entry) {
  Log& log = the_log();
  const std::lock_guard lock(log.mutex);
  entry.number = ++latest;
  if (log.entries.size() == MOST_ENTRIES) log.entries.pop_front();
  log.entries.push_back(std::move(entry));
  return latest;
}

}

uint64_t begin(http::Method method, std::string_view address, milliseconds held_back) {
  if (!recording) return 0;
  return add({.kind = Kind::Api,
              .method = std::string(name_of(method)),
              .address = public_part(address),
              .started = system_clock::now(),
              .recorded = steady_clock::now(),
              .held_back = held_back});
}

void finish(uint64_t number, std::optional<uint16_t> status, uint64_t size) {
  Log& log = the_log();
  const std::lock_guard lock(log.mutex);
  const auto entry = std::ranges::lower_bound(log.entries, number, {}, &LogEntry::number);
  if (entry == log.entries.end() || entry->number != number) return;
  entry->status = status;
  entry->size = size;
  entry->took = since(entry->recorded);
}

void record_request(std::string_view method, std::string_view address, steady_clock::time_point started,
                    std::optional<uint16_t> status, std::optional<uint64_t> size, std::optional<std::string> error) {
  if (!recording) return;
  const milliseconds took = since(started);
  add({.kind = Kind::Media,
       .method = std::string(method),
       .address = public_part(address),
       .started = system_clock::now() - took,
       .recorded = steady_clock::now(),
       .took = took,
       .status = status,
       .size = size,
       .error = std::move(error).value_or("")});
}

bool set_recording(bool on) {
  return recording.exchange(on);
}

void clear() {
  Log& log = the_log();
  const std::lock_guard lock(log.mutex);
  log.entries.clear();
}

uint64_t latest_number() {
  return latest;
}

void read(const std::function<void(const std::deque<LogEntry>&)>& look) {
  Log& log = the_log();
  const std::lock_guard lock(log.mutex);
  look(log.entries);
}

RequestLogMinute minute_stats(const std::deque<LogEntry>& entries) {
  RequestLogMinute minute;
  const size_t seconds = minute.buckets.size();
  const auto now = system_clock::now();
  for (const LogEntry& entry : entries | std::views::reverse) {
    const auto age = size_t(std::max(std::chrono::floor<std::chrono::seconds>(now - entry.started), 0s).count());
    if (age >= seconds) break;
    auto& [begun, one_step] = minute.buckets[seconds - 1 - age];
    const bool api = entry.kind == Kind::Api;
    ++(api ? begun : one_step);
    ++(api ? minute.finished_total : minute.one_step_total);
    minute.rate_limited += entry.status == 429;
    minute.waited += entry.held_back >= 50ms;
  }
  return minute;
}

}
