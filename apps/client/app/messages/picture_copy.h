#pragma once

#include <string>
#include <string_view>

#include "app/app.h"

// Pictures of messages for other programs. A toast tells how it went.
namespace app {

// Waits until the picture is there; the last one asked for counts.
void copy_picture(App&, std::string_view address);
void save_picture(App&, std::string_view address);    // where, the desktop's dialog asks
void finish_picture_copies(App&, toolkit::Context&);  // once a frame

// "photo.final.jpeg?size=64" with the bytes of a PNG: "photo.final.png".
std::string picture_file_name(std::string_view address, std::string_view bytes);

}
