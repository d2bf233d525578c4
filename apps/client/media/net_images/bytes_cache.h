#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>

#include "toolkit/images.h"

namespace net_images {

// For a new connection: a file that failed before now is loaded again when it is next asked for.
void forget_failures();

// Keeps downloaded files until textures are made of them. Any thread may call.
class BytesCache {
 public:
  using Clock = std::chrono::steady_clock;
  using Answer = std::variant<toolkit::LoadFailed, toolkit::Bytes>;

  // None: the caller must load the file, which counts as pending from now on. Either nobody has asked for it yet, or
  // the last failure is old enough for another try.
  std::optional<toolkit::BytesLoad> ask(const std::string& key, Clock::time_point now = Clock::now());

  // Whatever shows the file asks for it in every frame. False: nothing has lately, so the file is no longer pending.
  bool keep_if_awaited(const std::string& key, Clock::time_point now = Clock::now());

  // Stores the loaded file. False: it was forgotten in the meantime, and isn't stored.
  bool answer(const std::string& key, Answer, Clock::time_point now = Clock::now());

  void forget(const std::string& key);
  void forget_ready(const std::string& key);  // keeps a pending file and a failure
  void forget_all();
  void sweep(Clock::time_point now = Clock::now());  // drops files that weren't used for half a minute
  size_t byte_size() const;

 private:
  struct Entry {
    std::variant<toolkit::Pending, toolkit::LoadFailed, toolkit::Bytes> what;
    Clock::time_point used;  // when it was asked for last, or when it failed
  };
  size_t ready_bytes() const;
  void keep_within_budget();

  mutable std::mutex mutex_;
  std::unordered_map<std::string, Entry> entries_;
};

}
