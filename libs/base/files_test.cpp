#include <iterator>
#include <thread>

#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"

TEST_CASE("files: replaced whole, and removed without following links") {
  const files::Path folder =
      std::filesystem::temp_directory_path() / ("talverno-files-test-" + std::to_string(getpid()));
  const std::string large(200000, 'x');
  REQUIRE(files::replace(folder / "a/b/state.json", "old"));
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
