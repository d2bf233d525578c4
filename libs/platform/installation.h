#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

// An installation, as apps/installer/install.sh lays it out:
//   FOLDER/talverno, FOLDER/talverno-uninstall   links into
//   FOLDER/talverno.versions/current             a link to the version that starts
//   FOLDER/talverno.versions/before              a link to the last one that worked
//   FOLDER/talverno.versions/launch              what the desktop's menu starts them with
//   FOLDER/talverno.versions/NUMBER-XXXXXX/      the programs and modules of one version
// A version never moves, so a client that runs goes on finding its own modules beside itself. Those that nothing leads
// to and nobody runs go with the next installer.
// A version has proved itself once it has painted a picture. One that crashed before, twice in a row, makes way.
namespace installation {

using std::filesystem::path;

inline constexpr char VERSIONS[] = "talverno.versions";
inline constexpr int NO_WINDOW = 3;  // the client's exit code by which "launch" knows that none could be opened

path own_program();                // where its file lies now; empty: unknown
std::optional<path> own_folder();  // none: this program isn't part of an installation

// Around a run of the client. The first may start the version before this one in its place.
void begin_run(char** arguments);
void has_painted();
void end_run();  // in good order: even without a picture, as where there is no screen, it counts as no crash

// The newest version that had to make way: updates are newer. Empty: none had to.
std::string read_failed_version();

std::vector<int> find_running_client(const path& folder);  // process ids; of replaced versions too

// The registration names the installation that the desktop's menu starts.
std::optional<path> read_install_location();
void remove_shortcuts_and_registration();

}
