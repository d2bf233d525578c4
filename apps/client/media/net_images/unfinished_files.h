#pragma once

#include <chrono>
#include <cstddef>
#include <string>
#include <unordered_map>

#include "net/headers.h"

namespace net_images {

// The part of a file that has arrived. The download can go on from there if the host has given the file a version.
struct Part {
  std::string bytes, mime;
  std::string version;  // empty: the file can only be loaded from its beginning

  net::Headers headers() const;                     // headers that ask for the rest
  bool take_head(int status, const net::Headers&);  // false: the host sends another part of the file
};

// Parts of files whose download was broken off. Not thread-safe.
class UnfinishedFiles {
 public:
  using Clock = std::chrono::steady_clock;

  Part take(const std::string& address);  // empty: there is none
  void keep(const std::string& address, Part, Clock::time_point now = Clock::now());
  void sweep(Clock::time_point now = Clock::now());  // drops parts that weren't continued for five minutes
  bool empty() const { return parts_.empty(); }

 private:
  struct Kept {
    Part part;
    Clock::time_point since;
  };
  std::unordered_map<std::string, Kept> parts_;
};

}
