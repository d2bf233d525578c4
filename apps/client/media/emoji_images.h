#pragma once

#include <string>
#include <string_view>

namespace toolkit {
class Context;
}

namespace emoji {

// Where the picture of a standard emoji is loaded from. An emoji that the font doesn't know shows its first part: of a
// family, one person; else a plain box.
std::string image_url(std::string_view emoji);

bool has_picture(std::string_view emoji);  // the newest ones are missing in older fonts: not to be offered

// ":face_with_bags_under_eyes:", for an emoji that shows as a plain box. Empty: it has a picture.
std::string name_of_unknown(std::string_view emoji);

// Once, at the start: from then on emoji in painted texts are pictures, and their addresses load without a network.
void install_images(toolkit::Context&);

}
