#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "local/data_folders.h"

TEST_CASE("data folders: a test window gets its own copy, once") {
  const files::Path home =
      std::filesystem::temp_directory_path() / ("talverno-folders-test-" + std::to_string(getpid()));
  const files::Path config = home / "talverno", copy = home / "talverno-test";

  CHECK(data_folders::make_test_copy(config) == copy);  // nothing to copy yet
  CHECK_FALSE(std::filesystem::exists(copy));

  files::replace(config / "prefs.json", "{}");
  files::replace(config / "accounts/7/nav.json", "[]");
  files::replace(config / "talverno.log", "");
  files::replace(config / "accounts/api-dump/x", "");
  data_folders::make_test_copy(config);
  CHECK(files::read(copy / "prefs.json") == "{}");
  CHECK(files::read(copy / "accounts/7/nav.json") == "[]");
  CHECK_FALSE(std::filesystem::exists(copy / "talverno.log"));
  CHECK_FALSE(std::filesystem::exists(copy / "accounts/api-dump"));

  files::replace(config / "prefs.json", "changed");
  data_folders::make_test_copy(config);
  CHECK(files::read(copy / "prefs.json") == "{}");
  CHECK(std::distance(std::filesystem::directory_iterator(home), {}) == 2);
  files::remove_tree(home);
}

TEST_CASE("data folders: what embedded players keep lies in the cache, and goes with the last account") {
  files::replace(data_folders::config() / "embed-player/cookies", "of an older version");
  data_folders::remove_leftovers();
  CHECK(files::read(data_folders::players() / "cookies") == "of an older version");
  CHECK_FALSE(std::filesystem::exists(data_folders::config() / "embed-player"));
  data_folders::wipe_shared_caches();
  CHECK_FALSE(std::filesystem::exists(data_folders::players()));
}
