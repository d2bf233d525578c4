/*
 * Runs update checks on a detached thread and shows their state to the rest of the client. start
 * refuses copies that aren't installed, then gives the thread and the Updater a common Shared,
 * whose mutex guards the state and the two wishes, check_wanted and dropped. The thread waits for
 * its deadline or a wish, runs check, and publishes each phase through exchange. Since the thread
 * may outlive the Updater, `changed` must stay callable after the Updater is gone.
 */
#include "services/updater/updater.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

#include <pthread.h>

#include "base/files.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "net/runtime.h"
#include "platform/installation.h"
#include "platform/product.h"
#include "services/updater/update_run.h"
#include "text/format/local_time.h"

namespace updater {

struct Updater::Shared {
  std::function<void()> changed;

  std::mutex mutex;
  std::condition_variable asked;
  UpdateState state;
  bool check_wanted = false, dropped = false;

  // Returns the state it replaced. The lock is released before changed() so that the callback may
  // call snapshot() without locking the mutex twice.
  UpdateState exchange(UpdateState next) {
    std::unique_lock lock(mutex);
    std::swap(state, next);
    lock.unlock();
    changed();
    return next;
  }
};

namespace {

using Clock = std::chrono::steady_clock;
using Shared = Updater::Shared;

constexpr std::string_view LOG = "talverno::updater";

std::filesystem::path switch_file() {
  return data_folders::config() / "auto-update";
}

bool auto_update_enabled() {
  // A missing or empty file counts as on; only a leading 0 turns the updates off.
  return !files::read(switch_file()).value_or("").starts_with('0');
}

// If a version is ready or was taken back, the state says so until there is a newer one.
net::Task<> check(Shared& shared, UpdateRun run) {
  const UpdateState before = shared.exchange({UpdateState::Checking});
  // With 1.3 ready while 1.2 still runs, only something above 1.3 is fetched; the same goes for a
  // version taken back.
  if (!before.version.empty()) run.current_version = before.version;
  const auto installed = co_await run_updater(run);
  if (!installed) log::warn(LOG, "updater: {}", installed.error().text);
  if (installed && *installed) {
    log::info(LOG, "updater: TalVerno {} is installed and starts next time", **installed);
    shared.exchange({UpdateState::Ready, **installed});
  } else if (!before.version.empty()) {
    // Puts Ready or TakenBack back even after an error, which then appears only in the log.
    shared.exchange(before);
  } else if (installed) {
    shared.exchange({.phase = UpdateState::UpToDate, .checked_at = format::now_ms()});
  } else {
    shared.exchange({.phase = UpdateState::Failed, .message = installed.error().text});
  }
}

// False: the updater is gone.
bool wait_for_next_check(Shared& shared, Clock::time_point& deadline) {
  std::unique_lock lock(shared.mutex);
  // wait_until returns false only when the deadline passes without a wish. The deadline then moves
  // on six hours, and with automatic updates off the wait goes on. A requested check leaves the
  // deadline as it was.
  while (!shared.asked.wait_until(lock, deadline, [&] { return shared.check_wanted || shared.dropped; })) {
    deadline = Clock::now() + std::chrono::hours(6);
    if (auto_update_enabled()) break;
  }
  shared.check_wanted = false;
  return !shared.dropped;
}

void run_check_loop(std::shared_ptr<Shared> shared, UpdateRun run) {
  pthread_setname_np(pthread_self(), "talverno-update");
  remove_abandoned_downloads();
  run.tell = [&](UpdateState state) { shared->exchange(std::move(state)); };
  auto deadline = Clock::now() + run.site.first_check_after;
  while (wait_for_next_check(*shared, deadline)) net::run_loop(check(*shared, run));
}

}

std::unique_ptr<Updater> Updater::start(std::function<void()> changed) {
  const auto folder = installation::own_folder();
  if (!folder || installation::own_program().filename() != product::PROGRAM) return {};
  const auto file = installation::own_program().replace_filename("release-site.json");
  auto site = read_release_site(files::read(file).value_or(""));
  if (!site) return {};
  const auto shared = std::make_shared<Shared>();
  shared->changed = std::move(changed);
  // A version that couldn't start, and was replaced by this one, isn't fetched again by itself.
  const std::string failed = installation::read_failed_version();
  // Set before the thread starts, so it needs no lock.
  if (is_newer(failed, product::VERSION)) shared->state = {UpdateState::TakenBack, failed};
  std::thread(run_check_loop, shared, UpdateRun{std::move(*site), *folder, product::VERSION}).detach();
  return std::make_unique<Updater>(shared);
}

Updater::Updater(std::shared_ptr<Shared> shared) : shared_(std::move(shared)), auto_update_(auto_update_enabled()) {}

Updater::~Updater() {
  const std::lock_guard lock(shared_->mutex);
  shared_->dropped = true;
  shared_->asked.notify_one();
}

UpdateState Updater::snapshot() const {
  const std::lock_guard lock(shared_->mutex);
  return shared_->state;
}

void Updater::check_now() {
  const std::lock_guard lock(shared_->mutex);
  if (shared_->state.is_busy()) return;
  // An empty state takes away the version that check would otherwise use as the current one, so
  // the version taken back counts as newer again.
  if (shared_->state.phase == UpdateState::TakenBack) shared_->state = {};
  shared_->check_wanted = true;
  shared_->asked.notify_one();
}

void Updater::set_auto_update(bool on) {
  auto_update_ = on;
  files::keep(switch_file(), on ? "1" : "0");
  log::info(LOG, "updater: automatic updates turned {}", on ? "on" : "off");
  if (on) check_now();
}

}
