#pragma once

#include <string>

namespace accounts {

void end_login(std::string token);  // at the server in use; waits for it, ten seconds at most

// For --logout-all: ends every saved login at the service, and forgets it here whether the service answers or not.
void logout_all();

}
