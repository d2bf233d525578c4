#pragma once

#include <filesystem>
#include <memory>
#include <mutex>

#include "media/net_images/bytes_cache.h"
#include "toolkit/images.h"

namespace net_images {

class Fetcher;

// Serves the files behind network addresses. Any thread may ask.
class NetImages : public toolkit::BytesLoader {
 public:
  struct Settings {
    std::filesystem::path caches;  // empty: none on disk
    bool offline = false;          // the network isn't used
  };
  explicit NetImages(Settings);
  ~NetImages() override;

  toolkit::BytesLoad load(toolkit::Context&, std::string_view address) override;
  std::string_view id() const override { return "talverno::net_images::NetImages"; }
  void forget(std::string_view address) override;
  void forget_all() override;
  size_t byte_size() const override;

  void drop(std::string_view address);  // drops the file once a texture or animation was made of it
  void sweep();                         // drops files that weren't used for half a minute
  void stop();                          // breaks off the downloads

 private:
  Settings settings_;
  std::shared_ptr<BytesCache> cache_;
  std::mutex mutex_;                  // protects the members below
  std::unique_ptr<Fetcher> fetcher_;  // made for the first address
};

}
