#pragma once

#include <chrono>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>

#include "toolkit/images.h"

namespace decoding {
class Helper;
}

namespace net_images {

// Keeps decoded pictures for the moment until textures are made of them. Any thread may call.
class DecodedImages {
 public:
  using Clock = std::chrono::steady_clock;
  using Picture = std::shared_ptr<const drawcore::RgbaImage>;

  std::optional<toolkit::ImageLoad> find(std::string_view address, Clock::time_point now = Clock::now());
  void expect(std::string_view address);
  // False: nobody has asked for the picture lately, so it needn't be decoded. This way, pictures that were scrolled
  // past don't hold up the rest. If it is still visible, the next frame asks again.
  bool keep_if_wanted(std::string_view address, Clock::time_point now = Clock::now());
  void answer(std::string_view address, toolkit::ImageLoad, Clock::time_point now = Clock::now());  // if still expected
  void forget(std::string_view address);
  void forget_all();
  void sweep(Clock::time_point now = Clock::now());  // drops pictures that weren't used for 12 seconds
  size_t byte_size() const;

 private:
  struct Entry {
    toolkit::ImageLoad what;
    Clock::time_point used;
  };
  void keep_within_budget(Clock::time_point now);

  mutable std::mutex mutex_;
  std::unordered_map<std::string, Entry> entries_;
};

// Decodes PNG, JPEG and the like away from the interface thread, small files first.
class FastImages : public toolkit::ImageLoader {
 public:
  FastImages(std::shared_ptr<DecodedImages>, std::shared_ptr<decoding::Helper>);

  toolkit::ImageLoad load(toolkit::Context&, std::string_view address, toolkit::SizeHint) override;
  std::string_view id() const override { return "talverno::net_images::FastImages"; }
  void forget(std::string_view address) override;
  void forget_all() override;
  size_t byte_size() const override { return decoded_->byte_size(); }

 private:
  std::shared_ptr<DecodedImages> decoded_;
  std::shared_ptr<decoding::Helper> helper_;
};

}
