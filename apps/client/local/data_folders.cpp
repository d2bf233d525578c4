#include "local/data_folders.h"

#include <chrono>
#include <cstdlib>
#include <system_error>
#include <thread>

#include <unistd.h>

#include "base/files.h"
#include "platform/folders.h"

namespace data_folders {
namespace {

using discord::model::Snowflake;

constexpr const char* OLD_CACHES[]{"msgs-v1", "ready-v1.json.z", "ready-v2.bin", "msgs-v2"};
constexpr const char *API_DUMP = "api-dump", *PLAYER_CACHE = "embed-player";

path below(const path& folder, const path& name) {
  return folder.empty() ? folder : folder / name;
}

// Copies a folder without its logs and dumps. A file that can't be read is left out, a folder that can't ends the copy.
bool copy_tree(const path& from, const path& to) {
  std::error_code problem;
  std::filesystem::create_directories(to, problem);
  std::filesystem::directory_iterator entries(from, problem);
  if (problem) return false;
  for (const auto& entry : entries) {
    const path name = entry.path().filename();
    std::error_code ignored;
    if (entry.is_directory(ignored)) {
      if (name != API_DUMP && !copy_tree(entry, to / name)) return false;
    } else if (name.extension() != ".log") {
      std::filesystem::copy_file(entry, to / name, ignored);
    }
  }
  return true;
}

}

bool is_test_window() {
  return std::getenv("TALVERNO_KEEP_OTHERS") != nullptr;
}

path test_copy_of(const path& config) {
  return config.empty() ? config : path(config.native() + "-test");
}

path make_test_copy(const path& config) {
  const path copy = test_copy_of(config), unfinished = copy.native() + "." + std::to_string(getpid()) + ".partial";
  std::error_code problem;
  if (std::filesystem::exists(copy, problem)) return copy;
  if (copy_tree(config, unfinished)) std::filesystem::rename(unfinished, copy, problem);
  files::remove_tree(unfinished);
  return copy;
}

const path& config() {
  static const path folder = [] {
    const path config = folders::config();
    return is_test_window() && !config.empty() ? make_test_copy(config) : config;
  }();
  return folder;
}

path cache() {
  return folders::cache();
}

path programs() {
  return below(cache(), "gl-programs");
}

path of_account(Snowflake account) {
  return below(config(), path("accounts") / std::to_string(account.value));
}

path cache_of_account(Snowflake account) {
  return below(cache(), path("accounts") / std::to_string(account.value));
}

void remove_leftovers() {
  if (!config().empty()) files::remove_tree(config() / API_DUMP);
  if (cache().empty()) return;
  for (const char* name : OLD_CACHES) files::remove_tree(cache() / name);
}

void wipe_shared_caches() {
  if (cache().empty()) return;
  std::error_code problem;
  // The folder itself stays, since later pictures go there.
  for (const auto& picture : std::filesystem::directory_iterator(cache() / "img-v2", problem))
    files::remove_tree(picture);
  files::remove_tree(cache() / "video-tmp");
  // The web page's helper may still hold its folder.
  for (int tries = 12; tries > 0 && !files::remove_tree(cache() / PLAYER_CACHE); --tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
}

}
