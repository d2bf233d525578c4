#pragma once

#include <filesystem>
#include <string>

#include "discord/model/account_id.h"

// Where the program keeps its files. A path is empty when the user has no home. files::replace makes missing folders.
namespace data_folders {

using std::filesystem::path;

// A second client for tests: TALVERNO_KEEP_OTHERS is in the environment.
bool is_test_window();

// Stays the same for the whole run. A test window uses a copy.
const path& config();
path cache();
path programs();  // compiled OpenGL programs
path players();   // cookies and logins of embedded players; they go with the last account
path sounds(const std::string& server);
path of_account(const discord::model::AccountId&);
path cache_of_account(const discord::model::AccountId&);
path drafts_of_account(const discord::model::AccountId&);  // a file

void move_account(const discord::model::AccountId& from, const discord::model::AccountId& to);

// Older versions named an account's folders by its id alone, as those of the service itself still are. Another server's
// account gets a copy, and the old folders stay for one release, so that the older version finds them, too.
void take_over_files(const discord::model::AccountId&);
void remove_older_files(const discord::model::AccountId&);

void remove_leftovers();    // of older versions, and of clients that were killed
void wipe_shared_caches();  // takes up to six seconds: for a thread of its own

path test_copy_of(const path& config);  // where a test window keeps its settings

// For config(); separate for its test.
path make_test_copy(const path& config);

}
