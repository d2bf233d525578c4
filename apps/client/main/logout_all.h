#pragma once

namespace accounts {

// For --logout-all: ends every saved login at the service, and forgets it here whether the service answers or not.
void logout_all();

}
