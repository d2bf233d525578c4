#pragma once

#include <string>

namespace accounts {

void end_login(std::string server, std::string token);  // waits for the server, ten seconds at most

// For --logout-all: ends every saved login at the service, and forgets it here whether the service answers or not.
void logout_all();

}
