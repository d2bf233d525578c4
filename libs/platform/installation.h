#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

// An installation, as apps/installer/install.sh lays it out:
//   FOLDER/talverno, FOLDER/talverno-uninstall   links into
//   FOLDER/talverno.versions/current             a link to the version that starts
//   FOLDER/talverno.versions/before              a link to the last one that worked
//   FOLDER/talverno.versions/launch              a script by which the desktop's menu starts them
//   FOLDER/talverno.versions/NUMBER-XXXXXX/      the programs and modules of one version
// A version is never moved, so a running client still finds its own modules. The next installer removes versions that
// no link leads to and that don't run.
// A version counts as working once it has painted a picture. If it crashes before that twice in a row, the version
// before it replaces it.
namespace installation {

using std::filesystem::path;

inline constexpr char VERSIONS[] = "talverno.versions";
inline constexpr int NO_WINDOW = 3;  // the client's exit code by which "launch" knows that none could be opened

path own_program();                // the program's file; empty: unknown
std::optional<path> own_folder();  // none: this program isn't part of an installation

// Call these at the beginning and the end of a run. begin_run may replace this process by the version before this one.
void begin_run(char** arguments);
void has_painted();
void end_run();  // an orderly end: no crash, even if nothing was painted, for example without a screen

// The version that was last replaced because it crashed; an update must be newer. Empty: there was none.
std::string read_failed_version();

std::vector<int> find_running_client(const path& folder);  // process ids; of replaced versions too

// The registration names the installation that the desktop's menu starts.
std::optional<path> read_install_location();
void remove_shortcuts_and_registration();

}
