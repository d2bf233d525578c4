#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Downloaded pictures as files, so that the next start needs no network.
namespace net_images {

class DiskCache {
 public:
  explicit DiskCache(const std::filesystem::path& caches);  // empty or not writable: keeps nothing

  std::optional<std::string> read(std::string_view address) const;
  void write(std::string_view address, std::string_view bytes) const;
  void prune() const;  // down to 300 MB when there are more than 400; removes the folder of older versions

 private:
  std::optional<std::filesystem::path> file_of(std::string_view address) const;

  std::filesystem::path folder_;
};

std::string cache_file_name(std::string_view address);

}
