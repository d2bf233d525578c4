#include "base/files.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <condition_variable>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

#include <fcntl.h>
#include <pthread.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/log.h"

namespace files {
namespace {

constexpr std::string_view UNFINISHED = ".unfinished";

enum class Until : uint8_t { Written, OnDisk };  // the latter can take seconds

bool write_all(int file, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t written = ::write(file, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes.remove_prefix(size_t(written));
  }
  return true;
}

// Whether a file exists but can't be read, such as settings that root has written.
bool is_unreadable(const Path& path) {
  return ::access(path.c_str(), R_OK) != 0 && errno != ENOENT;
}

// The new file beside the old one, until it replaces that.
class Unfinished {
 public:
  // The new file has a name of its own, since others may be writing the same file. The name contains the process that
  // writes it.
  explicit Unfinished(const Path& path) : path_(path) {
    static std::atomic<uint32_t> numbers = 0;
    std::error_code ignored;
    if (!path.empty()) std::filesystem::create_directories(path.parent_path(), ignored);
    do {
      name_ = path.native() + '.' + std::to_string(getpid()) + '-' + std::to_string(++numbers);
      name_ += UNFINISHED;
      file_ = path.empty() ? -1 : ::open(name_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    } while (file_ < 0 && errno == EEXIST && !path.empty());
    if (file_ < 0 && !path.empty()) fail();
  }
  Unfinished(const Unfinished&) = delete;
  ~Unfinished() {
    if (file_ >= 0) ::close(file_);
    if (!name_.empty()) ::unlink(name_.c_str());  // on a full disk it would take up room that others need
  }

  bool write(std::string_view bytes, Until until) {
    if (file_ < 0) return false;
    if (!write_all(file_, bytes) || (until == Until::OnDisk && ::fdatasync(file_) != 0)) return fail();
    return ::close(std::exchange(file_, -1)) == 0 || fail();
  }
  bool take_place() {
    if (is_unreadable(path_)) set_aside(path_);
    if (::rename(name_.c_str(), path_.c_str()) != 0) return fail();
    name_.clear();
    return true;
  }
  int problem() const { return problem_; }  // errno of what failed

 private:
  bool fail() {
    problem_ = errno;
    return false;
  }

  Path path_;
  std::string name_;
  int file_ = -1, problem_ = 0;
};

// Without this, a power cut could undo the renaming, and the file would be lost.
void sync_folder_of(const Path& path) {
  const int folder = ::open(path.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return;
  ::fsync(folder);
  ::close(folder);
}

bool is_within(const Path& path, const Path& tree) {
  const std::string &name = path.native(), &start = tree.native();
  return name.starts_with(start) && (name.size() == start.size() || name[start.size()] == '/');
}

// Files on their way to the disk.
class Keeper {
 public:
  static Keeper& get() {
    static Keeper& keeper = *new Keeper;  // threads may ask to the very end
    return keeper;
  }

  void keep(const Path& path, std::string bytes) {
    const std::lock_guard held(lock_);
    static const int at_exit = std::atexit(wait_until_kept);
    (void)at_exit;
    waiting_[path].bytes = std::make_shared<const std::string>(std::move(bytes));
    start();
  }

  std::optional<std::string> find(const Path& path) {
    const std::lock_guard held(lock_);
    const auto known = waiting_.find(path);
    return known == waiting_.end() ? std::nullopt : std::optional(*known->second.bytes);
  }

  void forget(const Path& tree) {
    const std::lock_guard held(lock_);
    std::erase_if(waiting_, [&](const auto& entry) { return is_within(entry.first, tree); });
  }

  void finish() {
    std::unique_lock held(lock_);
    if (!waiting_.empty()) start();
    idle_.wait(held, [&] { return !is_busy_; });
  }

  bool is_waiting(const Path& path) {
    const std::lock_guard held(lock_);
    return waiting_.contains(path);
  }

  std::optional<std::string> retry() {
    const std::lock_guard held(lock_);
    const auto failed = std::ranges::find_if(waiting_, [](const auto& entry) { return entry.second.problem != 0; });
    if (failed == waiting_.end()) return {};
    start();
    return std::strerror(failed->second.problem);
  }

 private:
  struct Waiting {
    std::shared_ptr<const std::string> bytes;
    int problem = 0;        // errno of the last try
    bool is_tried = false;  // since the last start
  };

  void start() {
    for (auto& [path, file] : waiting_) file.is_tried = false;
    if (!std::exchange(is_busy_, true)) std::thread([this] { work(); }).detach();
  }

  void work() {
    pthread_setname_np(pthread_self(), "talverno-files");
    std::unique_lock held(lock_);
    while (true) {
      const auto next = std::ranges::find_if(waiting_, [](const auto& entry) { return !entry.second.is_tried; });
      if (next == waiting_.end()) break;
      const auto [path, file] = *next;
      Unfinished unfinished(path);  // made under the lock, or it might restore a folder that is being removed
      held.unlock();
      const bool is_written = unfinished.write(*file.bytes, Until::OnDisk);
      held.lock();
      const auto entry = waiting_.find(path);
      if (entry == waiting_.end() || entry->second.bytes != file.bytes) continue;  // removed, or replaced meanwhile
      if (is_written && unfinished.take_place()) {
        waiting_.erase(entry);
        held.unlock();
        sync_folder_of(path);
        held.lock();
      } else {
        const int problem = std::exchange(entry->second.problem, unfinished.problem());
        if (!problem) log::warn("talverno::files", "couldn't write {}", path.string());
        entry->second.is_tried = true;
      }
    }
    is_busy_ = false;
    idle_.notify_all();
  }

  std::mutex lock_;
  std::condition_variable idle_;
  std::map<Path, Waiting> waiting_;  // including the one that is being written
  bool is_busy_ = false;
};

// Files in /proc report no size.
size_t size_of(int file) {
  constexpr size_t UNKNOWN = 4095;
  struct stat about{};
  return fstat(file, &about) == 0 && about.st_size > 0 ? size_t(about.st_size) : UNKNOWN;
}

// Whether an unfinished file belongs to a process that has ended. The number before the last "-" is the process.
bool is_left_over(std::string_view name) {
  if (!name.ends_with(UNFINISHED)) return false;
  name = name.substr(0, name.rfind('-'));
  name = name.substr(name.rfind('.') + 1);
  pid_t process = 0;
  std::from_chars(name.data(), name.data() + name.size(), process);
  return process > 0 && ::kill(process, 0) != 0 && errno == ESRCH;
}

}

std::optional<std::string> read(const Path& path) {
  if (auto bytes = Keeper::get().find(path)) return bytes;
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return {};
  std::string bytes;
  bytes.reserve(size_of(file) + 1);  // one more, so that the end is noticed without growing
  ssize_t got = 0;
  do {
    const size_t before = bytes.size();
    if (before == bytes.capacity()) bytes.reserve(2 * before);
    bytes.resize_and_overwrite(bytes.capacity(), [&](char* all, size_t room) {
      got = ::read(file, all + before, room - before);
      return before + size_t(std::max<ssize_t>(got, 0));
    });
  } while (got > 0 || (got < 0 && errno == EINTR));
  ::close(file);
  if (got < 0) return {};
  return bytes;
}

bool replace(const Path& path, std::string_view bytes) {
  Keeper::get().forget(path);
  Unfinished file(path);
  return file.write(bytes, Until::Written) && file.take_place();
}

void keep(const Path& path, std::string bytes) {
  Keeper::get().keep(path, std::move(bytes));
}

void wait_until_kept() {
  Keeper::get().finish();
}

bool wait_until_kept(const Path& path) {
  Keeper::get().finish();
  return !Keeper::get().is_waiting(path);
}

std::optional<std::string> retry_unkept() {
  return Keeper::get().retry();
}

void set_aside(const Path& path) {
  Path beside = path;
  std::error_code problem;
  do beside += ".unreadable";
  while (std::filesystem::exists(beside, problem));
  std::filesystem::rename(path, beside, problem);
}

bool remove_tree(const Path& path) {
  Keeper::get().forget(path);
  std::error_code problem;
  std::filesystem::remove_all(path, problem);
  return std::filesystem::symlink_status(path, problem).type() == std::filesystem::file_type::not_found;
}

void remove_unfinished(const Path& folder) {
  std::error_code problem;
  using Entries = std::filesystem::recursive_directory_iterator;
  constexpr auto OPTIONS = std::filesystem::directory_options::skip_permission_denied;
  for (Entries entry(folder, OPTIONS, problem), end; !problem && entry != end; entry.increment(problem))
    if (is_left_over(entry->path().filename().native())) ::unlink(entry->path().c_str());
}

}
