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

  std::filesystem::create_directories(folder / "a/b/state2.json.tmp");  // in the way of the unfinished file
  CHECK_FALSE(files::replace(folder / "a/b/state2.json", "new"));

  CHECK_FALSE(files::replace(folder / "a/b", "a folder is in its place"));
  CHECK_FALSE(std::filesystem::exists(folder / "a/b.tmp"));

  REQUIRE(files::replace(folder / "kept/file", "kept"));
  std::filesystem::create_symlink(folder / "kept", folder / "a/link");
  CHECK(files::remove_tree(folder / "a"));
  CHECK(files::remove_tree(folder / "a"));
  CHECK(files::read(folder / "kept/file") == "kept");
  files::remove_tree(folder);
}
