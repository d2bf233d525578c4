#pragma once

#include <string>
#include <string_view>

// Pictures, animations and a video of our own, so that the demo needs no network. They are in the program itself, under
// these addresses.
namespace demo::media {

inline constexpr std::string_view PICTURE = "bytes://demo/octopus.png";
inline constexpr std::string_view PREVIEW = "bytes://demo/preview.png";
inline constexpr std::string_view VIDEO = "bytes://demo/flower.mp4";
inline constexpr std::string_view POSTER = "bytes://demo/flower.png";

std::string avatar(int number);  // 0 to 5

// Stand-ins for the service's animations. The same id gives the same animation, as a GIF or as a video.
std::string animation(std::string_view id);
std::string animated_video(std::string_view id);

std::string_view file_at(std::string_view address);  // empty: there is none

}
