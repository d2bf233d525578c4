#pragma once

#include <filesystem>

#include "discord/model/snowflake.h"

// Where everything on disk has its place. A path is empty when the user has no home; files::replace makes the folders.
namespace data_folders {

using std::filesystem::path;

// A second client for tests: TALVERNO_KEEP_OTHERS is in the environment.
bool is_test_window();

// The same for the whole run. A test window works on a copy.
const path& config();
path cache();
path programs();  // what OpenGL has compiled
path of_account(discord::model::Snowflake);
path cache_of_account(discord::model::Snowflake);

void remove_leftovers();    // of older versions
void wipe_shared_caches();  // takes up to six seconds: for a thread of its own

path test_copy_of(const path& config);  // where a test window keeps its settings

// For config(); separate for its test.
path make_test_copy(const path& config);

}
