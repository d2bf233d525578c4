/*
 * Answers requests for network files from a shared memory cache, and starts a download when the
 * cache has no answer yet. The caller then gets Pending; the callback asks for a redraw, so that a
 * later load finds the answer in the cache.
 */
#include "media/net_images/net_images.h"

#include <utility>

#include "imaging/encode.h"
#include "media/address_forms.h"
#include "media/net_images/default_avatars.h"
#include "media/net_images/fetch.h"
#include "toolkit/context.h"

namespace net_images {
namespace {

// Cuts off the fragment, so that "a.png#x" and "a.png" share one entry. Without a '#', find
// returns npos and the whole address stays.
std::string key_of(std::string_view address) {
  return std::string(address.substr(0, address.find('#')));
}

}

NetImages::NetImages(Settings settings) : settings_(std::move(settings)), cache_(std::make_shared<BytesCache>()) {}

NetImages::~NetImages() = default;

toolkit::BytesLoad NetImages::load(toolkit::Context& ctx, std::string_view address) {
  if (!is_network_address(address)) return toolkit::NotSupported{};
  const std::string key = key_of(address);
  if (const auto avatar = default_avatar(key))  // only for copying or saving it: the screen shows it without a file
    return toolkit::Bytes{std::make_shared<const std::string>(imaging::encode_png(avatar->picture).value()),
                          "image/png"};

  const std::lock_guard lock(mutex_);
  if (settings_.offline) return toolkit::NotSupported{};  // the demo's own files have another loader
  if (auto answer = cache_->ask(key)) return std::move(*answer);
  if (!fetcher_) fetcher_ = std::make_unique<Fetcher>(cache_, settings_.caches);
  fetcher_->fetch(key, media::owner_of(key), [ctx] { ctx.request_redraw(); });
  return toolkit::Pending{};
}

void NetImages::forget(std::string_view address) {
  cache_->forget(key_of(address));
}

void NetImages::drop(std::string_view address) {
  cache_->forget_ready(key_of(address));
}

void NetImages::sweep() {
  cache_->sweep();
}

void NetImages::forget_all() {
  cache_->forget_all();
}

size_t NetImages::byte_size() const {
  return cache_->byte_size();
}

void NetImages::stop() {
  std::unique_ptr<Fetcher> fetcher;  // destroyed after the lock is released: its last answers may ask for pictures
  const std::lock_guard lock(mutex_);
  // Set under the same lock that load takes: a load that comes after this returns before it could
  // make a new fetcher.
  settings_.offline = true;
  fetcher.swap(fetcher_);
}

}
