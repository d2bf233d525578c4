#include "media/net_images/fetch.h"

#include <string_view>
#include <thread>
#include <utility>

#include <pthread.h>

#include "base/log.h"
#include "discord/api/reqlog.h"
#include "discord/api/server.h"

namespace net_images {
namespace {

using std::chrono::steady_clock;

constexpr size_t LARGE = 4 << 20, MOST_BEFORE_PRUNING = 64 << 20;
constexpr std::string_view TARGET = "talverno::net_images";

// On a thread of its own, since a full cache takes seconds to prune.
void prune_in(std::chrono::seconds delay, const DiskCache& disk) {
  std::thread([=] {
    pthread_setname_np(pthread_self(), "talverno-prune");
    std::this_thread::sleep_for(delay);
    disk.prune();
  }).detach();
}

std::string_view shortened(std::string_view address) {
  return address.substr(0, address.find_first_of("?#"));
}

void record(std::string_view address, steady_clock::time_point started, const Download& download) {
  std::optional<std::string> error;
  if (download.too_big)
    error = "too big; not loaded";
  else if (download.timed_out)
    error = "timed out";
  else if (!download.error.empty() && download.status < 400)
    error = "couldn't connect";
  const auto status = download.status ? std::optional(download.status) : std::nullopt;
  const auto size = download.error.empty() ? std::optional(uint64_t(download.bytes.size())) : std::nullopt;
  discord::reqlog::record_request("GET", address, started, status, size, std::move(error));
}

}

Fetcher::Fetcher(std::shared_ptr<BytesCache> cache, const std::filesystem::path& caches)
    : cache_(std::move(cache)), disk_(caches) {
  prune_in(std::chrono::seconds(10), disk_);  // leaves the disk alone while the program starts
}

void Fetcher::fetch(std::string address, media::Owner owner, std::function<void()> redraw) {
  downloads_.post([this, address = std::move(address), owner, redraw = std::move(redraw)] {
    // This is also the file's name on the disk: different servers may have different files at the same address.
    const std::string from = discord::server::media_url(address);
    if (auto bytes = disk_.read(from)) {
      cache_->answer(address, toolkit::Bytes{std::make_shared<const std::string>(std::move(*bytes)), ""});
      return redraw();
    }
    const auto done = [=, this, started = steady_clock::now()](Download download) {
      if (discord::server::media_url(address) != from)
        return fetch(address, owner, redraw);  // the server has changed meanwhile
      take(address, from, started, std::move(download));
      redraw();
    };
    const auto is_awaited = [cache = cache_, address] { return cache->keep_if_awaited(address); };
    downloads_.get({.address = from, .owner = owner, .is_awaited = is_awaited, .done = done});
  });
}

void Fetcher::take(const std::string& address, const std::string& kept_as, steady_clock::time_point started,
                   Download download) {
  record(address, started, download);
  if (download.too_big) {
    log::info(TARGET, "images: over {} MB, not loaded ({})", 64, shortened(address));
    cache_->answer(address, toolkit::LoadFailed{"the file is too big to show"});
  } else if (!download.error.empty()) {
    log::debug(TARGET, "image failed: {}: {}", shortened(address), download.error);
    cache_->answer(address, toolkit::LoadFailed{download.error});
  } else {
    if (download.bytes.size() >= LARGE)
      log::info(TARGET, "images: a {:.1f} MB file ({})", double(download.bytes.size()) / (1 << 20), shortened(address));
    disk_.write(kept_as, download.bytes);
    written_ += download.bytes.size();
    if (written_ > MOST_BEFORE_PRUNING) {
      written_ = 0;
      prune_in({}, disk_);
    }
    const auto bytes = std::make_shared<const std::string>(std::move(download.bytes));
    cache_->answer(address, toolkit::Bytes{bytes, std::move(download.mime)});
  }
}

}
