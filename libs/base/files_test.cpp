#include <fstream>
#include <iterator>
#include <thread>

#include <doctest/doctest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"

TEST_CASE("files: replaced whole, and removed without following links") {
  const files::Path folder =
      std::filesystem::temp_directory_path() / ("talverno-files-test-" + std::to_string(getpid()));
  const std::string large(200000, 'x');
  REQUIRE(files::replace(folder / "a/b/state.json", "old"));
  CHECK(files::read(folder / "a/b/state.json").value_or("").capacity() < 100);  // pictures stay in the buffer as read
  REQUIRE(files::replace(folder / "a/b/state.json", large));
  CHECK(files::read(folder / "a/b/state.json") == large);
  CHECK_FALSE(files::read(folder / "missing"));
  CHECK_FALSE(files::read(folder / "a"));

  CHECK_FALSE(files::replace(folder / "a/b", "a folder is in its place"));
  CHECK(std::distance(std::filesystem::directory_iterator(folder / "a"), {}) == 1);  // nothing unfinished stays

  REQUIRE(files::replace(folder / "kept/file", "kept"));
  std::filesystem::create_symlink(folder / "kept", folder / "a/link");
  CHECK(files::remove_tree(folder / "a"));
  CHECK(files::remove_tree(folder / "a"));
  CHECK(files::read(folder / "kept/file") == "kept");
  files::remove_tree(folder);
}

TEST_CASE("files: the computer's other users can't read what is written") {
  using std::filesystem::perms;
  const files::Path file = std::filesystem::temp_directory_path() / ("talverno-private-" + std::to_string(getpid()));
  REQUIRE(files::replace(file, "secret"));
  CHECK(std::filesystem::status(file).permissions() == (perms::owner_read | perms::owner_write));
  std::filesystem::remove(file);
}

TEST_CASE("files: two that write the same file at once don't mix") {
  const files::Path file = std::filesystem::temp_directory_path() / ("talverno-both-" + std::to_string(getpid()));
  const auto write = [&](char letter) {
    for (int i = 0; i < 100; ++i) CHECK(files::replace(file, std::string(500'000, letter)));
  };
  REQUIRE(files::replace(file, "c"));
  std::thread one(write, 'a'), other(write, 'b');
  for (int i = 0; i < 200; ++i) {
    const std::string found = files::read(file).value_or("");
    REQUIRE(!found.empty());
    CHECK(found.find_first_not_of(found[0]) == found.npos);
  }
  one.join();
  other.join();
  std::filesystem::remove(file);
}

TEST_CASE("files: what is kept reads at once as it will stand on the disk, where it comes whole and in order") {
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-kept-" + std::to_string(getpid()));
  const auto names = [&] { return std::distance(std::filesystem::directory_iterator(folder), {}); };
  for (int i = 0; i < 50; ++i) files::keep(folder / "settings", std::to_string(i));
  CHECK(files::read(folder / "settings") == "49");
  files::wait_until_kept();
  std::string on_disk;
  std::ifstream(folder / "settings") >> on_disk;
  CHECK(on_disk == "49");
  CHECK(names() == 1);

  files::keep(folder / "gone/settings", "must not come back");
  files::remove_tree(folder / "gone");
  files::keep(folder / "settings", "older");
  CHECK(files::replace(folder / "settings", "newer"));
  files::wait_until_kept();
  CHECK_FALSE(std::filesystem::exists(folder / "gone"));
  CHECK(files::read(folder / "settings") == "newer");

  std::filesystem::create_directories(folder / "in its way/file");
  files::keep(folder / "in its way", "can't be written yet");
  files::wait_until_kept();
  CHECK(files::read(folder / "in its way") == "can't be written yet");
  CHECK(files::retry_unkept() == "Is a directory");
  std::filesystem::remove_all(folder / "in its way");
  files::wait_until_kept();
  CHECK_FALSE(files::retry_unkept());
  CHECK(std::filesystem::is_regular_file(folder / "in its way"));
  files::remove_tree(folder);
}

TEST_CASE("files: what is kept while an older write is on its way comes after that") {
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-newer-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  files::keep(folder / "draft", std::string(16 << 20, 'x'));
  while (std::filesystem::is_empty(folder)) std::this_thread::yield();  // until the older one is being written
  files::keep(folder / "draft", "newer");
  files::wait_until_kept();
  CHECK(files::read(folder / "draft") == "newer");
  files::remove_tree(folder);
}

TEST_CASE("files: what can't be read is kept beside the file that takes its place") {
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-unread-" + std::to_string(getpid()));
  REQUIRE(files::replace(folder / "settings", "root's"));
  for (const files::Path& way : {folder.parent_path(), folder})
    std::filesystem::permissions(way, std::filesystem::perms::all);
  const pid_t user = fork();
  if (!user) {
    constexpr uid_t NOBODY = 65534;
    if (getuid() != 0 || setuid(NOBODY) != 0) std::filesystem::permissions(folder / "settings", {});
    const bool is_unread = !files::read(folder / "settings");
    _exit(is_unread && files::replace(folder / "settings", "the user's") ? 0 : 1);
  }
  int code = 1;
  waitpid(user, &code, 0);
  CHECK(code == 0);
  std::filesystem::permissions(folder / "settings.unreadable", std::filesystem::perms::owner_read);
  CHECK(files::read(folder / "settings.unreadable") == "root's");
  CHECK(files::read(folder / "settings") == "the user's");
  files::remove_tree(folder);
}

TEST_CASE("files: halves that a killed program left are cleared away, and those of a running one stay") {
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-halves-" + std::to_string(getpid()));
  const pid_t killed = fork();
  if (!killed) {
    files::replace(folder / "a/whole", "whole");
    const rlimit small{1000, 1000};  // the kernel ends a process that writes more
    setrlimit(RLIMIT_FSIZE, &small);
    files::replace(folder / "a/half", std::string(2000, 'x'));
    _exit(0);
  }
  waitpid(killed, nullptr, 0);
  const auto names = [&] { return std::distance(std::filesystem::directory_iterator(folder / "a"), {}); };
  CHECK(names() == 2);
  std::ofstream(folder / "a" / ("half." + std::to_string(getpid()) + "-1.unfinished")) << "mine";
  files::remove_unfinished(folder);
  CHECK(names() == 2);
  CHECK(files::read(folder / "a/whole") == "whole");
  files::remove_tree(folder);
}
