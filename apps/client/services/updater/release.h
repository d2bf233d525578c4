#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

namespace updater {

// Where new versions are published. Read from the installation's release-site.json, which the build writes.
struct ReleaseSite {
  std::string api, web;  // https origins
  std::string repository;
  std::chrono::seconds first_check_after{60};
};
std::optional<ReleaseSite> read_release_site(std::string_view json);  // none: without a repository, or not over https

struct ReleaseAsset {
  std::string address;
  uint64_t size = 0;
};

struct Release {
  std::string version;
  ReleaseAsset installer, checksum;
};

bool is_newer(std::string_view release, std::string_view current);

// Reads the site's answer about its latest release. None: that isn't newer. Errors are translated.
Result<std::optional<Release>> read_newer_release(std::string_view answer, const ReleaseSite&,
                                                  std::string_view current);

}
