#pragma once

#include <filesystem>
#include <optional>
#include <vector>

// An installation, as apps/installer/install.sh lays it out:
//   FOLDER/talverno, FOLDER/talverno-uninstall   links into
//   FOLDER/talverno.files/                       the programs and modules of one version
//   FOLDER/talverno.old/N/                       a version that was replaced while it ran
// A version moves as a whole, so a running client goes on finding its own modules beside itself.
namespace installation {

using std::filesystem::path;

inline constexpr char FILES[] = "talverno.files", SET_ASIDE[] = "talverno.old", ARRIVING[] = "talverno.new";

path own_program();                // where its file lies now; empty: unknown
std::optional<path> own_folder();  // none: this program isn't part of an installation

std::vector<int> find_running_client(const path& folder);  // process ids; of versions set aside too

// The registration names the installation that the desktop's menu starts.
std::optional<path> read_install_location();
void remove_shortcuts_and_registration();

}
