/*
 * Works out from the path of the running executable which installation and version it belongs to,
 * and goes back to the version before if this one keeps crashing. The count of starts is kept in a
 * file in the version's folder, since it has to outlive a crash: begin_run adds to it, while
 * has_painted and end_run delete it. The same reading of paths, applied to /proc, finds running
 * clients. The rest reads or removes what ties the program to the desktop.
 */
#include "platform/installation.h"

#include <cstdlib>
#include <string>
#include <system_error>

#include <unistd.h>

#include "base/files.h"
#include "base/text/strings.h"
#include "platform/folders.h"
#include "platform/product.h"

namespace installation {
namespace {

namespace fs = std::filesystem;

constexpr const char* ICON_SIZES[] = {"16x16", "24x24", "32x32", "48x48", "64x64", "128x128", "256x256"};

// Linux appends " (deleted)" to the link once the file is gone. Without cutting it off, a client
// whose version has been removed wouldn't be recognized. A link that can't be read gives an empty
// path.
path program_of(const path& process) {
  constexpr std::string_view GONE = " (deleted)";
  std::error_code unknown;
  std::string program = fs::read_symlink(process / "exe", unknown);
  if (program.ends_with(GONE)) program.resize(program.size() - GONE.size());
  return program;
}

// Looks at the path only, not at the disk: /opt/talverno.versions/1-abc/program gives /opt, and a
// program elsewhere gives none.
std::optional<path> folder_of(const path& program) {
  const path versions = program.parent_path().parent_path();
  return versions.filename() == VERSIONS ? std::optional(versions.parent_path()) : std::nullopt;
}

// Files in the folder of a version.
constexpr char STARTS[] = "starts";  // a dot for each start since the last run that ended well
constexpr char PROOF[] = "has-painted";

constexpr char FAILED[] = "failed";  // in the folder that contains the versions

// Replaces this process by the version before this one, if there is one.
void make_way(const path& folder, char** arguments) {
  const path versions = folder / VERSIONS, link = versions / "current.new";
  std::error_code failure;
  const path before = fs::read_symlink(versions / "before", failure);
  const path program = versions / before / product::PROGRAM;
  // The last condition keeps a version from replacing itself, which would start it over and over.
  if (before.empty() || !fs::exists(program, failure) || fs::equivalent(program, own_program(), failure)) return;
  // Written before execv, which doesn't return if it succeeds.
  files::replace(versions / FAILED, product::VERSION);
  // A link left by an interrupted attempt would make the creation of the new one fail.
  fs::remove(link, failure);
  fs::create_directory_symlink(before, link, failure);
  // Renaming replaces the old link in one step, so "current" exists at every moment.
  if (!failure) fs::rename(link, versions / "current", failure);
  // Keeps the process id. If it fails, begin_run goes on with this version.
  if (!failure) execv(program.c_str(), arguments);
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

void begin_run(char** arguments) {
  constexpr size_t MOST_CRASHES = 2;
  const auto folder = own_folder();
  const path version = own_program().parent_path();
  std::error_code missing;
  if (!folder || version.parent_path().filename() != VERSIONS || fs::exists(version / PROOF, missing)) return;
  const std::string starts = files::read(version / STARTS).value_or("");
  // The first start finds nothing and leaves ".", the second leaves "..", and the third finds two
  // dots and makes way.
  if (starts.size() >= MOST_CRASHES) make_way(*folder, arguments);
  files::replace(version / STARTS, starts + '.');
}

void has_painted() {
  const path version = own_program().parent_path();
  std::error_code missing;
  // Only the first picture of a counted run finds the file to remove. Later calls, and runs
  // outside an installation, write nothing.
  if (fs::remove(version / STARTS, missing)) files::replace(version / PROOF, "");
}

void end_run() {
  std::error_code missing;
  fs::remove(own_program().parent_path() / STARTS, missing);
}

std::string read_failed_version() {
  const auto folder = own_folder();
  return folder ? files::read(*folder / VERSIONS / FAILED).value_or("") : "";
}

std::vector<int> find_running_client(const path& folder) {
  std::error_code failure, other;
  std::vector<int> found;
  for (fs::directory_iterator process("/proc", failure), end; !failure && process != end; process.increment(failure)) {
    const int id = std::atoi(process->path().filename().c_str());
    // Names that aren't numbers, such as "self", give 0 and are skipped. Other users' processes
    // usually can't be read, and their empty path matches nothing.
    const path program = id > 0 ? program_of(*process) : path();
    const auto installed_in = program.filename() == product::PROGRAM ? folder_of(program) : std::nullopt;
    if (installed_in && fs::equivalent(*installed_in, folder, other)) found.push_back(id);
  }
  return found;
}

std::optional<path> read_install_location() {
  constexpr std::string_view KEY = "InstallLocation=";
  const std::string registration = files::read(own_file(folders::shared_data(), ".installation")).value_or("");
  // A key without a value counts as no registration.
  for (const std::string_view line : text::split(registration, '\n'))
    if (line.starts_with(KEY) && line.size() > KEY.size()) return line.substr(KEY.size());
  return {};
}

void remove_shortcuts_and_registration() {
  const path shared = folders::shared_data();
  // With an empty path, the removals below would be relative to the working directory.
  if (shared.empty()) return;
  std::error_code missing;
  fs::remove(own_file(shared / "applications", ".desktop"), missing);
  for (const char* size : ICON_SIZES) fs::remove(own_file(shared / "icons/hicolor" / size / "apps", ".png"), missing);
  fs::remove(own_file(shared, ".installation"), missing);
}

}
