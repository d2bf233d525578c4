#define DOCTEST_CONFIG_IMPLEMENT
#include <cstdlib>
#include <filesystem>

#include <doctest/doctest.h>

#include "base/end_program.h"
#include "base/files.h"

namespace {

std::filesystem::path settings;

// Settings that one test case saves, such as frequent emoji, don't reach the next one.
struct FreshSettings : doctest::ConsoleReporter {
  explicit FreshSettings(const doctest::ContextOptions& options) : ConsoleReporter(options) {}

  void test_case_start(const doctest::TestCaseData& test) override {
    files::wait_until_kept();
    std::error_code ignored;
    std::filesystem::remove_all(settings, ignored);
    ConsoleReporter::test_case_start(test);
  }
};
REGISTER_REPORTER("fresh_settings", 1, FreshSettings);

}

// Tests get a home folder of their own, so they never change the files of the user who runs them. Most of their
// temporary files go there, too, and so do those of the programs that they start.
int main(int argc, char** argv) {
  char home[] = "/tmp/talverno-tests-XXXXXX";
  if (!mkdtemp(home)) return 1;
  for (const char* folder : {"HOME", "TMPDIR"}) setenv(folder, home, 1);
  for (const char* folder : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"}) unsetenv(folder);
  // A test mustn't store its logins in the user's keyring. If it starts a bus of its own, that doesn't start a keyring
  // either, which could outlive the test.
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  const auto data = std::filesystem::path(home) / ".local/share";
  setenv("XDG_DATA_HOME", data.c_str(), 1);
  files::replace(data / "dbus-1/services/org.freedesktop.secrets.service",
                 "[D-BUS Service]\nName=org.freedesktop.secrets\nExec=/bin/false\n");
  // Sound servers that tools/setup has unpacked for tests
  const auto services = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "services/bin";
  setenv("PATH", (services.string() + ":" + std::getenv("PATH")).c_str(), 1);
  settings = std::filesystem::path(home) / ".config";
  doctest::Context tests(argc, argv);
  tests.setOption("reporters", "fresh_settings");
  const int code = tests.run();
  files::wait_until_kept();  // settings that are still being written would bring the folder back
  files::remove_tree(home);
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
  return code;  // sanitizers report what they have found at the normal end of a program
#else
  base::end_program(code);
#endif
}
