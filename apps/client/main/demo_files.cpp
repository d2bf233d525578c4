/*
 * Serves files that are built into the program as shared strings, copying a file when it is first
 * asked for. The map keeps that copy, so later loads of the same file share it until it is
 * forgotten; the lock guards the map in each method that touches it.
 */
#include "main/demo_files.h"

#include <map>
#include <mutex>

#include "demo/data/media.h"
#include "toolkit/images.h"

namespace client {
namespace {

class DemoFiles : public toolkit::BytesLoader {
 public:
  std::string_view id() const override { return "files of the demo"; }

  toolkit::BytesLoad load(toolkit::Context&, std::string_view uri) override {
    const std::string_view file = demo::media::file_at(uri);
    if (file.empty()) return toolkit::NotSupported{};
    const std::scoped_lock held(lock_);
    // Two URIs that lead to the same bytes share one entry, as the key is the address and not the
    // URI.
    auto& shown = shown_[file.data()];
    if (!shown) shown = std::make_shared<const std::string>(file);
    return toolkit::Bytes{shown, ""};
  }

  void forget(std::string_view uri) override {
    const std::scoped_lock held(lock_);
    // Erasing an address that isn't in the map does nothing.
    shown_.erase(demo::media::file_at(uri).data());
  }
  void forget_all() override {
    const std::scoped_lock held(lock_);
    shown_.clear();
  }
  size_t byte_size() const override {
    const std::scoped_lock held(lock_);
    size_t sum = 0;
    for (const auto& [place, file] : shown_) sum += file->size();
    return sum;
  }

 private:
  mutable std::mutex lock_;
  std::map<const char*, std::shared_ptr<const std::string>> shown_;  // by its address in the program
};

}

void offer_demo_files(toolkit::Context& ctx) {
  ctx.add_loader(std::shared_ptr<toolkit::BytesLoader>(std::make_shared<DemoFiles>()));
}

}
