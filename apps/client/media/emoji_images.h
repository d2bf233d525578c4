#pragma once

#include <string>
#include <string_view>

namespace toolkit {
class Context;
}

namespace emoji {

// Where the picture of a standard emoji is loaded from. An emoji that the font doesn't know shows its first part, for
// example one person of a family. If the font doesn't know that either, it shows a plain box.
std::string image_url(std::string_view emoji);

bool has_picture(std::string_view emoji);  // false for the newest emoji with older fonts: don't offer them

// ":face_with_bags_under_eyes:", for an emoji that shows as a plain box. Empty: the emoji has a picture.
std::string name_of_unknown(std::string_view emoji);

// Called once, at the start. From then on, emoji in painted texts are pictures, and their addresses load without a
// network.
void install_images(toolkit::Context&);

}
