#include "local/data_folders.h"

#include <chrono>
#include <cstdlib>
#include <system_error>
#include <thread>

#include <sodium.h>
#include <unistd.h>

#include "base/files.h"
#include "base/text/strings.h"
#include "discord/api/server.h"
#include "platform/folders.h"

namespace data_folders {
namespace {

using discord::model::AccountId;

constexpr const char* OLD_CACHES[]{"msgs-v1", "ready-v1.json.z", "ready-v2.bin", "msgs-v2"};
constexpr const char *API_DUMP = "api-dump", *PLAYERS = "embed-player";

path below(const path& folder, const path& name) {
  return folder.empty() ? folder : folder / name;
}

// Copies a folder without its logs and dumps. A file that can't be read is left out. A folder that can't be read ends
// the copy.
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

// Older versions kept the players' files among the settings, where nothing ever deleted them.
void move_old_players() {
  const path old = config() / PLAYERS;
  std::error_code problem;
  if (config().empty() || !std::filesystem::exists(old, problem)) return;
  if (!std::filesystem::exists(players(), problem)) {
    std::filesystem::create_directories(cache(), problem);
    std::filesystem::rename(old, players(), problem);
    if (problem) copy_tree(old, players());  // the two folders are on different disks
  }
  files::remove_tree(old);
}

path old_folder_name(const AccountId& account) {
  return path("accounts") / std::to_string(account.user.value);
}

// Added to the names of folders for other servers, to keep them apart from the service's own.
std::string mark_of(const std::string& server) {
  constexpr size_t ENOUGH = 16;  // bytes; an address may be longer than a file's name
  if (discord::server::is_service_itself(server)) return {};
  std::array<char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256(reinterpret_cast<uint8_t*>(digest.data()), reinterpret_cast<const uint8_t*>(server.data()),
                     server.size());
  return '@' + text::hex({digest.data(), ENOUGH});
}

path folder_name(const AccountId& account) {
  return old_folder_name(account) += mark_of(account.server);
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

path players() {
  return below(cache(), PLAYERS);
}

path sounds(const std::string& server) {
  return below(cache(), "sounds" + mark_of(server));
}

path of_account(const AccountId& account) {
  return below(config(), folder_name(account));
}

path cache_of_account(const AccountId& account) {
  return below(cache(), folder_name(account));
}

path drafts_of_account(const AccountId& account) {
  return below(of_account(account), "drafts.bin");
}

void take_over_files(const AccountId& account) {
  for (const path& folder : {config(), cache()}) {
    const path from = folder / old_folder_name(account), to = folder / folder_name(account);
    std::error_code problem;
    if (folder.empty() || std::filesystem::exists(to, problem) || !std::filesystem::exists(from, problem)) continue;
    const path unfinished = to.native() + ".partial";
    files::remove_tree(unfinished);
    // Links take no time, and are as good: these files are only ever replaced as a whole.
    using Copy = std::filesystem::copy_options;
    std::filesystem::copy(from, unfinished, Copy::recursive | Copy::create_hard_links, problem);
    if (!problem || copy_tree(from, unfinished)) std::filesystem::rename(unfinished, to, problem);
  }
}

void move_account(const AccountId& from, const AccountId& to) {
  std::error_code problem;
  for (const path& folder : {config(), cache()})
    if (!folder.empty()) std::filesystem::rename(folder / folder_name(from), folder / folder_name(to), problem);
}

void remove_older_files(const AccountId& account) {
  for (const path& folder : {config(), cache()})
    if (!folder.empty()) files::remove_tree(folder / old_folder_name(account));
}

void remove_leftovers() {
  for (const path& folder : {config(), cache()}) files::remove_unfinished(folder);
  if (!config().empty()) files::remove_tree(config() / API_DUMP);
  if (cache().empty()) return;
  move_old_players();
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
  for (int tries = 12; tries > 0 && !files::remove_tree(players()); --tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
}

}
