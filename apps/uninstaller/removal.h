#pragma once

#include <filesystem>

// The steps of an uninstallation. None of them shows anything.
namespace uninstall {

using std::filesystem::path;

bool may_remove(const path& folder);               // false: another user's installation, or on a read-only disk
void sign_out_saved_accounts(const path& folder);  // the desktop may first ask for a password
bool close_client(const path& folder);             // asks it first; false: it still runs, or its user wants to keep it
bool delete_user_data();  // false: saved logins may be left, since the desktop's secrets are locked

// The folder itself is only deleted if nothing else is in it. False: some of the installation's files are left.
bool remove_installation(const path& folder);

}
