#include "platform/installation.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <system_error>

#include "base/files.h"
#include "base/text/strings.h"
#include "platform/folders.h"
#include "platform/product.h"

namespace installation {
namespace {

namespace fs = std::filesystem;

constexpr const char* ICON_SIZES[] = {"16x16", "24x24", "32x32", "48x48", "64x64", "128x128", "256x256"};

path program_of(const path& process) {
  constexpr std::string_view GONE = " (deleted)";
  std::error_code unknown;
  std::string program = fs::read_symlink(process / "exe", unknown);
  if (program.ends_with(GONE)) program.resize(program.size() - GONE.size());
  return program;
}

std::optional<path> folder_of(const path& program) {
  const path version = program.parent_path();
  for (const path& part : {version, version.parent_path()})
    if (std::ranges::count(PARTS, part.filename())) return part.parent_path();
  return {};
}

path own_file(const path& folder, const char* ending) {
  return folder / (std::string(product::PROGRAM) + ending);
}

}

path own_program() {
  return program_of("/proc/self");
}

std::optional<path> own_folder() {
  std::error_code unknown;
  const auto folder = folder_of(own_program());
  return folder && fs::exists(*folder / product::UNINSTALLER, unknown) ? folder : std::nullopt;
}

std::vector<int> find_running_client(const path& folder) {
  std::error_code failure, other;
  std::vector<int> found;
  for (fs::directory_iterator process("/proc", failure), end; !failure && process != end; process.increment(failure)) {
    const int id = std::atoi(process->path().filename().c_str());
    const path program = id > 0 ? program_of(*process) : path();
    const auto installed_in = program.filename() == product::PROGRAM ? folder_of(program) : std::nullopt;
    if (installed_in && fs::equivalent(*installed_in, folder, other)) found.push_back(id);
  }
  return found;
}

std::optional<path> read_install_location() {
  constexpr std::string_view KEY = "InstallLocation=";
  const std::string registration = files::read(own_file(folders::shared_data(), ".installation")).value_or("");
  for (const std::string_view line : text::split(registration, '\n'))
    if (line.starts_with(KEY) && line.size() > KEY.size()) return line.substr(KEY.size());
  return {};
}

void remove_shortcuts_and_registration() {
  const path shared = folders::shared_data();
  if (shared.empty()) return;
  std::error_code missing;
  fs::remove(own_file(shared / "applications", ".desktop"), missing);
  for (const char* size : ICON_SIZES) fs::remove(own_file(shared / "icons/hicolor" / size / "apps", ".png"), missing);
  fs::remove(own_file(shared, ".installation"), missing);
}

}
