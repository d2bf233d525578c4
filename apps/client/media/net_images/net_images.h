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
    bool offline = false;          // the network stays untouched
  };
  explicit NetImages(Settings);
  ~NetImages() override;

  toolkit::BytesLoad load(toolkit::Context&, std::string_view address) override;
  std::string_view id() const override { return "talverno::net_images::NetImages"; }
  void forget(std::string_view address) override;
  void forget_all() override;
  size_t byte_size() const override;

  void drop(std::string_view address);  // its bytes, once something was made of them
  void sweep();                         // those that nobody used for half a minute
  void stop();                          // breaks off what is on its way

 private:
  Settings settings_;
  std::shared_ptr<BytesCache> cache_;
  std::mutex mutex_;                  // for what follows
  std::unique_ptr<Fetcher> fetcher_;  // with the first address
};

}
