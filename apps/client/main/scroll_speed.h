#pragma once

#include <filesystem>

#include "app/app.h"

// `talverno --scroll-bench FILE`: fills the client with the servers, channels, members and messages of the file,
// scrolls through all of them and says in the window's title how long its frames took.
namespace scroll_speed {

void start(app::App&, const std::filesystem::path& content);

}
