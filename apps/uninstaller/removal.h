#pragma once

#include <filesystem>

// The steps of an uninstallation. None of them shows anything.
namespace uninstall {

using std::filesystem::path;

bool may_remove(const path& folder);               // false: another user's installation, or on a disk that is only read
void sign_out_saved_accounts(const path& folder);  // the desktop may first ask for a password
bool close_client(const path& folder);             // asks it first; false: it still runs, or its user keeps it
bool delete_user_data();  // false: saved logins may have stayed, as the desktop's secrets are locked or away

// The folder itself goes only when nothing else lies in it. False: some of the installation's files stayed.
bool remove_installation(const path& folder);

}
