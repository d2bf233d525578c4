#include "platform/folders.h"

#include <cstdlib>

#include <pwd.h>
#include <unistd.h>

#include "platform/product.h"

namespace folders {
namespace {

std::filesystem::path absolute(const char* path) {
  return path && *path == '/' ? path : std::filesystem::path();
}

std::filesystem::path home() {
  if (const auto home = absolute(std::getenv("HOME")); !home.empty()) return home;
  const passwd* const user = getpwuid(getuid());
  return user ? absolute(user->pw_dir) : std::filesystem::path();
}

// A relative path in the variable is ignored.
std::filesystem::path base_folder(const char* variable, const char* below_home) {
  const std::filesystem::path named = absolute(std::getenv(variable));
  return named.empty() && !home().empty() ? home() / below_home : named;
}

std::filesystem::path own_folder(const char* variable, const char* below_home) {
  const std::filesystem::path base = base_folder(variable, below_home);
  return base.empty() ? base : base / product::FOLDER;
}

}

std::filesystem::path config() {
  return own_folder("XDG_CONFIG_HOME", ".config");
}

std::filesystem::path cache() {
  return own_folder("XDG_CACHE_HOME", ".cache");
}

std::filesystem::path runtime() {
  const auto base = shared_runtime();
  return base.empty() ? cache() : base / product::FOLDER;
}

std::filesystem::path shared_data() {
  return base_folder("XDG_DATA_HOME", ".local/share");
}

std::filesystem::path shared_runtime() {
  return absolute(std::getenv("XDG_RUNTIME_DIR"));
}

}
