#include "media/net_images/disk_cache.h"

#include <algorithm>
#include <cstdint>
#include <system_error>
#include <vector>

#include <fmt/format.h>

#include "base/files.h"

namespace net_images {
namespace {

namespace fs = std::filesystem;

constexpr char FOLDER[] = "img-v2", OLD_FOLDER[] = "img-v1";
constexpr size_t LARGEST_FILE = 32 << 20;
constexpr uintmax_t MOST_BYTES = 400 << 20, BYTES_AFTER_PRUNING = 300 << 20;

// Addresses with a signature that changes, and files that belong to one conversation alone.
constexpr std::string_view NEVER_KEPT[] = {"/attachments/", "/ephemeral-attachments/", "/external/", "://images-ext-"};

std::vector<fs::directory_entry> files_in(const fs::path& folder) {
  std::error_code failure;
  std::vector<fs::directory_entry> files;
  for (fs::directory_iterator each(folder, failure), end; !failure && each != end; each.increment(failure))
    files.push_back(*each);
  return files;
}

}

std::string cache_file_name(std::string_view address) {
  uint64_t hash = 0xcbf29ce484222325;
  for (const char byte : address) hash = (hash ^ uint8_t(byte)) * 0x100000001b3;
  return fmt::format("{:016x}{:04x}", hash, address.size() % 65536);
}

DiskCache::DiskCache(const fs::path& caches) {
  if (caches.empty()) return;
  std::error_code failure;
  fs::create_directories(caches / FOLDER, failure);
  if (!failure) folder_ = caches / FOLDER;
}

std::optional<fs::path> DiskCache::file_of(std::string_view address) const {
  if (folder_.empty()) return {};
  for (const std::string_view part : NEVER_KEPT)
    if (address.contains(part)) return {};
  return folder_ / cache_file_name(address);
}

std::optional<std::string> DiskCache::read(std::string_view address) const {
  const auto file = file_of(address);
  if (!file) return {};
  auto bytes = files::read(*file);
  return bytes && !bytes->empty() ? std::optional(std::move(*bytes)) : std::nullopt;
}

void DiskCache::write(std::string_view address, std::string_view bytes) const {
  const auto file = file_of(address);
  if (file && bytes.size() <= LARGEST_FILE) files::replace(*file, bytes);  // if this fails, it is downloaded again
}

void DiskCache::prune() const {
  if (folder_.empty()) return;
  std::error_code failure;
  const fs::path old = folder_.parent_path() / OLD_FOLDER;
  if (fs::symlink_status(old, failure).type() == fs::file_type::directory) fs::remove_all(old, failure);

  struct File {
    fs::path path;
    uintmax_t size;
    fs::file_time_type written;
  };
  std::vector<File> files;
  uintmax_t total = 0;
  for (const auto& entry : files_in(folder_)) {
    if (!entry.is_regular_file(failure)) continue;
    files.push_back({entry.path(), entry.file_size(failure), entry.last_write_time(failure)});
    if (failure) files.back().size = 0;
    total += files.back().size;
  }
  if (total <= MOST_BYTES) return;
  std::ranges::sort(files, {}, &File::written);
  for (const File& file : files) {
    if (total <= BYTES_AFTER_PRUNING) return;
    if (fs::remove(file.path, failure)) total -= file.size;
  }
}

}
