#include "removal.h"

#include <algorithm>
#include <charconv>
#include <set>
#include <thread>

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <unistd.h>

#include "base/files.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "platform/child_process.h"
#include "platform/folders.h"
#include "platform/installation.h"
#include "platform/instance.h"
#include "platform/product.h"
#include "platform/sealed_file.h"
#include "platform/secret_store.h"

namespace uninstall {
namespace {

using namespace std::chrono_literals;
using installation::find_running_client;
namespace fs = std::filesystem;

bool has_ended_soon(const path& folder) {
  for (int checks = 0; checks < 20; ++checks, std::this_thread::sleep_for(150ms))
    if (find_running_client(folder).empty()) return true;
  return false;
}

void add_id(std::set<uint64_t>& ids, std::string_view digits) {
  uint64_t id = 0;
  const auto [end, problem] = std::from_chars(digits.data(), digits.data() + digits.size(), id);
  if (problem == std::errc() && end == digits.data() + digits.size()) ids.insert(id);
}

// Takes every number in the text, so that even a damaged file gives all its ids. A number that isn't an id has no login
// to delete.
void collect_ids_from_text(std::set<uint64_t>& ids, std::string_view text) {
  constexpr char DIGITS[] = "0123456789";
  for (size_t at; (at = text.find_first_of(DIGITS)) != text.npos;) {
    text.remove_prefix(at);
    const std::string_view digits = text.substr(0, text.find_first_not_of(DIGITS));
    add_id(ids, digits);
    text.remove_prefix(digits.size());
  }
}

void collect_ids_from_folder(std::set<uint64_t>& ids, const path& folder) {
  std::error_code failure;
  for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end; entry.increment(failure)) {
    const std::string name = entry->path().filename();
    add_id(ids, std::string_view(name).substr(0, name.find('@')));  // the server's name follows
  }
}

}

bool may_remove(const path& folder) {
  return access(folder.c_str(), W_OK) == 0 && access((folder / installation::VERSIONS).c_str(), W_OK) == 0;
}

void sign_out_saved_accounts(const path& folder) {
  // Waits until the user has unlocked the desktop's secrets. While they are locked, the client finds no logins to end.
  sealed_file::forget_key();
  if (!secret_store::wait_until_done()) return;
  // The result doesn't matter: the saved logins are deleted afterwards.
  (void)platform::run_program({folder / product::PROGRAM, "--logout-all"}, 20s);
}

bool close_client(const path& folder) {
  const auto running = instance::running_process();
  const bool is_ours = running && std::ranges::count(find_running_client(folder), *running) > 0;
  if (is_ours && !instance::close_running()) return false;  // its user would lose something, and wants to keep it open
  for (const int force : {SIGTERM, SIGKILL}) {
    for (const int process : find_running_client(folder)) kill(process, force);
    if (has_ended_soon(folder)) return true;
  }
  return false;
}

bool delete_user_data() {
  std::set<uint64_t> ids;
  const path config = folders::config();
  for (const path& folder : {config, data_folders::test_copy_of(config), folders::cache(), folders::runtime()}) {
    if (folder.empty()) continue;
    collect_ids_from_text(ids, files::read(folder / "accounts.json").value_or(""));
    collect_ids_from_folder(ids, folder / "accounts");
    files::remove_tree(folder);
  }
  for (const uint64_t id : ids) accounts::forget_logins_everywhere({id});
  sealed_file::forget_key();  // the client may have made a new key while it signed out
  return secret_store::wait_until_done().has_value();
}

bool remove_installation(const path& folder) {
  std::error_code failure;
  // Waits for an installer that is at work. An installer that waits for us finds its folder gone. The lock is held
  // until this program ends.
  flock(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC), LOCK_EX);
  const auto registered = installation::read_install_location();
  const bool is_registered_one = !registered || fs::equivalent(*registered, folder, failure);
  if (!files::remove_tree(folder / installation::VERSIONS)) return false;
  for (const path& link : {folder / product::PROGRAM, folder / product::UNINSTALLER})
    if (fs::is_symlink(link, failure) && !fs::remove(link, failure)) return false;
  fs::remove(folder, failure);
  if (is_registered_one) installation::remove_shortcuts_and_registration();
  return true;
}

}
