#include "media/net_images/unfinished_files.h"

#include <algorithm>
#include <utility>

#include <fmt/format.h>

namespace net_images {
namespace {

// By the version, the host knows whether it still has the same file. A weak tag only promises a similar file, so it
// doesn't count.
std::string version_of(const net::Headers& headers) {
  const std::string_view tag = net::find_header(headers, "etag").value_or("");
  return std::string(tag.starts_with('"') ? tag : net::find_header(headers, "last-modified").value_or(""));
}

}

net::Headers Part::headers() const {
  if (bytes.empty()) return {};
  return {{"Range", fmt::format("bytes={}-", bytes.size())}, {"If-Range", version}, {"Accept-Encoding", "identity"}};
}

bool Part::take_head(int status, const net::Headers& headers) {
  constexpr int PART = 206;
  const std::string_view range = net::find_header(headers, "content-range").value_or("");
  if (status == PART && !bytes.empty() && range.starts_with(fmt::format("bytes {}-", bytes.size()))) return true;
  const bool has_places = net::find_header(headers, "accept-ranges") == "bytes";
  const bool is_compressed = net::find_header(headers, "content-encoding").has_value();
  bytes.clear();
  mime = net::find_header(headers, "content-type").value_or("");
  version = has_places && !is_compressed ? version_of(headers) : "";
  return status != PART;
}

Part UnfinishedFiles::take(const std::string& address) {
  auto found = parts_.extract(address);
  return found ? std::move(found.mapped().part) : Part{};
}

void UnfinishedFiles::keep(const std::string& address, Part part, Clock::time_point now) {
  constexpr size_t MOST_BYTES = 64 << 20;
  if (part.bytes.empty() || part.version.empty()) return;
  parts_.insert_or_assign(address, Kept{std::move(part), now});
  const auto size = [&] {
    size_t sum = 0;
    for (const auto& [address, kept] : parts_) sum += kept.part.bytes.size();
    return sum;
  };
  while (size() > MOST_BYTES)
    parts_.erase(std::ranges::min_element(parts_, {}, [](const auto& each) { return each.second.since; }));
}

void UnfinishedFiles::sweep(Clock::time_point now) {
  constexpr std::chrono::minutes IDLE{5};
  std::erase_if(parts_, [&](const auto& each) { return now - each.second.since >= IDLE; });
}

}
