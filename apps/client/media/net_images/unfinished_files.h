#pragma once

#include <chrono>
#include <cstddef>
#include <string>
#include <unordered_map>

#include "net/headers.h"

namespace net_images {

// What has come of a file. Its download can go on there if the host tells how to know the file again.
struct Part {
  std::string bytes, mime;
  std::string version;  // empty: it can only be loaded from its beginning

  net::Headers headers() const;                     // that ask for the rest
  bool take_head(int status, const net::Headers&);  // false: what follows is of another place
};

// Parts of files whose download was broken off. For one thread.
class UnfinishedFiles {
 public:
  using Clock = std::chrono::steady_clock;

  Part take(const std::string& address);  // empty: nothing is there
  void keep(const std::string& address, Part, Clock::time_point now = Clock::now());
  void sweep(Clock::time_point now = Clock::now());  // what nobody went on with for five minutes
  bool empty() const { return parts_.empty(); }

 private:
  struct Kept {
    Part part;
    Clock::time_point since;
  };
  std::unordered_map<std::string, Kept> parts_;
};

}
