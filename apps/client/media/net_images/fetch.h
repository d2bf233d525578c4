#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "media/net_images/bytes_cache.h"
#include "media/net_images/disk_cache.h"
#include "media/net_images/downloads.h"

namespace net_images {

// Loads a file from the disk or the network into the cache in memory.
class Fetcher {
 public:
  Fetcher(std::shared_ptr<BytesCache>, const std::filesystem::path& caches);

  void fetch(std::string address, media::Owner, std::function<void()> redraw);  // `redraw`: when it is there

 private:
  void take(const std::string& address, const std::string& kept_as, std::chrono::steady_clock::time_point started,
            Download);

  std::shared_ptr<BytesCache> cache_;
  DiskCache disk_;
  size_t written_ = 0;   // since the disk was last pruned
  Downloads downloads_;  // must go first: its thread uses the others
};

}
