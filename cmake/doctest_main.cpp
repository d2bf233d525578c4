#define DOCTEST_CONFIG_IMPLEMENT
#include <cstdlib>
#include <filesystem>

#include <doctest/doctest.h>

// With a home of its own: what a test saves never reaches the files of the user who runs it.
int main(int argc, char** argv) {
  char home[] = "/tmp/talverno-tests-XXXXXX";
  if (!mkdtemp(home)) return 1;
  setenv("HOME", home, 1);
  for (const char* folder : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME"}) unsetenv(folder);
  const int code = doctest::Context(argc, argv).run();
  std::error_code ignored;
  std::filesystem::remove_all(home, ignored);
  return code;
}
