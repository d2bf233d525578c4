#pragma once

#include <string>
#include <string_view>

#include "app/app.h"

// Copies and saves pictures of messages. A toast says how it went.
namespace app {

// Waits until the picture is loaded. A later call replaces an earlier one.
void copy_picture(App&, std::string_view address);
void save_picture(App&, std::string_view address);    // the desktop's dialog asks where
void finish_picture_copies(App&, toolkit::Context&);  // once a frame

// "photo.final.jpeg?size=64" with the bytes of a PNG: "photo.final.png".
std::string picture_file_name(std::string_view address, std::string_view bytes);

}
