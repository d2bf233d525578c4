#include "media/player/kept_bytes.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <system_error>
#include <utility>

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "platform/folders.h"

namespace player {
namespace {

base::Error last_error() {
  return {std::strerror(errno)};
}

}

KeptBytes::KeptBytes() {
  constexpr uint64_t MOST_ON_DISK = 1 << 30, MOST_IN_MEMORY = 48 << 20;
  constexpr uint64_t SHARE = 4;  // of what is free
  const std::filesystem::path folder = folders::cache();
  std::error_code failure;
  std::filesystem::create_directories(folder, failure);
  const auto space = std::filesystem::space(folder, failure);
  room_ = failure ? 0 : std::min<uint64_t>(MOST_ON_DISK, space.available / SHARE);
  if (room_ > MOST_IN_MEMORY) file_ = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
  if (file_ >= 0) return;
  room_ = MOST_IN_MEMORY;
  file_ = memfd_create("talverno-film", MFD_CLOEXEC);
}

KeptBytes::~KeptBytes() {
  if (file_ >= 0) close(file_);
}

uint64_t KeptBytes::size() const {
  uint64_t sum = 0;
  for (const auto& [begin, end] : stretches_) sum += end - begin;
  return sum;
}

uint64_t KeptBytes::end_of(uint64_t place) const {
  const auto next = stretches_.upper_bound(place);
  return next == stretches_.begin() ? place : std::max(place, std::prev(next)->second);
}

Result<void> KeptBytes::put(uint64_t place, std::string_view bytes) {
  uint64_t begin = place, end = place;
  while (!bytes.empty()) {
    const ssize_t count = pwrite(file_, bytes.data(), bytes.size(), off_t(end));
    if (count <= 0) return std::unexpected(last_error());
    bytes.remove_prefix(size_t(count));
    end += uint64_t(count);
  }
  auto next = stretches_.upper_bound(begin);
  if (next != stretches_.begin() && std::prev(next)->second >= begin) --next;
  for (; next != stretches_.end() && next->first <= end; next = stretches_.erase(next)) {
    begin = std::min(begin, next->first);
    end = std::max(end, next->second);
  }
  stretches_.emplace(begin, end);
  return {};
}

Result<size_t> KeptBytes::read(uint64_t place, std::span<char> into) const {
  const ssize_t count = pread(file_, into.data(), std::min<uint64_t>(into.size(), end_of(place) - place), off_t(place));
  if (count < 0) return std::unexpected(last_error());
  return size_t(count);
}

void KeptBytes::keep_only(std::vector<Stretch> wanted) {
  std::ranges::sort(wanted, {}, &Stretch::begin);
  std::map<uint64_t, uint64_t> kept;
  for (const auto& [begin, end] : std::exchange(stretches_, {})) {
    uint64_t at = begin;
    const auto let_go = [&](uint64_t until) {
      if (until > at) fallocate(file_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, off_t(at), off_t(until - at));
    };
    for (const Stretch& each : wanted) {
      const uint64_t from = std::max(at, each.begin), to = std::min(end, each.end);
      if (from >= to) continue;
      let_go(from);
      if (!kept.empty() && kept.rbegin()->second == from)
        kept.rbegin()->second = to;
      else
        kept.emplace(from, to);
      at = to;
    }
    let_go(end);
  }
  stretches_ = std::move(kept);
}

}
