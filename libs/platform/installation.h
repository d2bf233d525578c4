#pragma once

#include <filesystem>
#include <optional>
#include <vector>

// An installation, as apps/installer/install.sh lays it out:
//   FOLDER/talverno, FOLDER/talverno-uninstall   links into
//   FOLDER/talverno.versions/current             a link to the version that starts
//   FOLDER/talverno.versions/NUMBER-XXXXXX/      the programs and modules of one version
// A version never moves, so a client that runs goes on finding its own modules beside itself. Those that nothing leads
// to and nobody runs go with the next installer.
namespace installation {

using std::filesystem::path;

inline constexpr char VERSIONS[] = "talverno.versions";
// All that an installer makes beside the two links. Only old installations have the last three.
inline constexpr const char* PARTS[] = {VERSIONS, "talverno.files", "talverno.old", "talverno.new"};

path own_program();                // where its file lies now; empty: unknown
std::optional<path> own_folder();  // none: this program isn't part of an installation

std::vector<int> find_running_client(const path& folder);  // process ids; of replaced versions too

// The registration names the installation that the desktop's menu starts.
std::optional<path> read_install_location();
void remove_shortcuts_and_registration();

}
