#include "main/reset.h"

#include <future>
#include <thread>

#include "base/files.h"
#include "base/log.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "main/logout_all.h"
#include "platform/new_process.h"
#include "platform/secret_store.h"

namespace client {
namespace {

constexpr const char* LOG = "talverno::app";

// An account is forgotten even if its server doesn't answer in time.
void log_everybody_out() {
  constexpr std::chrono::seconds LONGEST{4};
  const auto deadline = std::chrono::steady_clock::now() + LONGEST;
  const accounts::Saved saved = accounts::load(data_folders::config() / "accounts.json");
  std::vector<std::future<void>> answers;
  for (const accounts::Account& account : saved.list) {
    const auto token = accounts::login(account.id);
    if (!token) continue;
    std::packaged_task<void()> log_out([=] { accounts::end_login(account.id.server, *token); });
    answers.push_back(log_out.get_future());
    std::thread(std::move(log_out)).detach();
  }
  for (const accounts::Account& account : saved.list) accounts::forget_logins_everywhere(account.id.user);
  for (const auto& answer : answers) answer.wait_until(deadline);
  secret_store::wait_until_done();
}

void remove_files() {
  files::wait_until_kept();  // otherwise files would be written after the removal
  std::error_code missing;
  for (const auto& entry : std::filesystem::directory_iterator(data_folders::config(), missing))
    if (entry.path().filename() != "talverno.log") files::remove_tree(entry);
  if (!data_folders::cache().empty()) files::remove_tree(data_folders::cache());
}

}

void reset() {
  if (!data_folders::config().empty()) log_everybody_out();
  remove_files();
  log::info(LOG, "tray: reset TalVerno (settings and cache cleared)");
}

void reset_and_restart() {
  reset();
  if (const auto started = platform::start_again(); !started)
    log::warn(LOG, "tray: couldn't restart: {}", started.error().text);
}

}
