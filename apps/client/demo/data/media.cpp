#include "demo/data/media.h"

#include <algorithm>
#include <vector>

#include "base/carried.h"
#include "discord/addresses.h"

extern "C" const base::CarriedFile carried_demo_octopus_png, carried_demo_preview_png, carried_demo_flower_png,
    carried_demo_flower_mp4, carried_demo_avatar_0_png, carried_demo_avatar_1_png, carried_demo_avatar_2_png,
    carried_demo_avatar_3_png, carried_demo_avatar_4_png, carried_demo_avatar_5_png, carried_demo_animation_0_gif,
    carried_demo_animation_1_gif, carried_demo_animation_2_gif, carried_demo_animation_3_gif,
    carried_demo_animation_0_mp4, carried_demo_animation_1_mp4, carried_demo_animation_2_mp4,
    carried_demo_animation_3_mp4, carried_demo_sticker_dog_png, carried_demo_sticker_camera_png,
    carried_demo_sticker_octopus_json, carried_demo_sticker_turtle_gif;

namespace demo::media {
namespace {

namespace addresses = discord::addresses;

struct File {
  std::string_view address;
  const base::CarriedFile& file;
};

const File FILES[] = {
    {PICTURE, carried_demo_octopus_png},
    {PREVIEW, carried_demo_preview_png},
    {POSTER, carried_demo_flower_png},
    {VIDEO, carried_demo_flower_mp4},
    {"bytes://demo/avatar-0.png", carried_demo_avatar_0_png},
    {"bytes://demo/avatar-1.png", carried_demo_avatar_1_png},
    {"bytes://demo/avatar-2.png", carried_demo_avatar_2_png},
    {"bytes://demo/avatar-3.png", carried_demo_avatar_3_png},
    {"bytes://demo/avatar-4.png", carried_demo_avatar_4_png},
    {"bytes://demo/avatar-5.png", carried_demo_avatar_5_png},
    {"bytes://demo/animation-0.gif", carried_demo_animation_0_gif},
    {"bytes://demo/animation-1.gif", carried_demo_animation_1_gif},
    {"bytes://demo/animation-2.gif", carried_demo_animation_2_gif},
    {"bytes://demo/animation-3.gif", carried_demo_animation_3_gif},
    {"bytes://demo/animation-0.mp4", carried_demo_animation_0_mp4},
    {"bytes://demo/animation-1.mp4", carried_demo_animation_1_mp4},
    {"bytes://demo/animation-2.mp4", carried_demo_animation_2_mp4},
    {"bytes://demo/animation-3.mp4", carried_demo_animation_3_mp4},
};

// Stickers are at the service's own addresses, in each size that a client may ask for.
struct Sticker {
  std::string_view server, path;
  const base::CarriedFile& file;
};
const Sticker STICKERS[] = {
    {addresses::MEDIA, "/stickers/823974530686648440.json", carried_demo_sticker_octopus_json},
    {addresses::MEDIA_PROXY, "/stickers/865264423663697941.png?", carried_demo_sticker_dog_png},
    {addresses::MEDIA_PROXY, "/stickers/859902015018237973.png?", carried_demo_sticker_camera_png},
    {addresses::MEDIA_PROXY, "/stickers/1317593362869522502.gif?", carried_demo_sticker_turtle_gif},
    {addresses::MEDIA_PROXY, "/stickers/1242614475618652180.png?", carried_demo_avatar_5_png},
    {addresses::MEDIA_PROXY, "/stickers/875544476985212958.png?", carried_demo_avatar_4_png},
};

// The other stickers of the octopus's pack are the same drawing in other colours.
struct Sibling {
  std::string_view path, colour;
};
constexpr Sibling SIBLINGS[] = {
    {"/stickers/823973720266899506.json", "0.490,0.420,0.878"},
    {"/stickers/823973812748025937.json", "0.247,0.714,0.545"},
    {"/stickers/823974092700254238.json", "0.957,0.773,0.259"},
    {"/stickers/823974203929526292.json", "0.894,0.341,0.494"},
};

std::string_view sibling_drawing(size_t number) {
  static const auto drawings = [] {
    constexpr std::string_view ORANGE = "0.949,0.392,0.118";  // as written in the drawing
    std::vector<std::string> all;
    for (const Sibling& sibling : SIBLINGS) {
      std::string& drawing = all.emplace_back(carried_demo_sticker_octopus_json.text());
      for (size_t at; (at = drawing.find(ORANGE)) != drawing.npos;) drawing.replace(at, ORANGE.size(), sibling.colour);
    }
    return all;
  }();
  return drawings[number];
}

size_t animation_number(std::string_view id) {
  constexpr size_t COUNT = 4;
  size_t sum = 0;
  for (const char c : id) sum += uint8_t(c);
  return sum % COUNT;
}

}

std::string avatar(int number) {
  return fmt::format("bytes://demo/avatar-{}.png", number);
}

std::string animation(std::string_view id) {
  return fmt::format("bytes://demo/animation-{}.gif", animation_number(id));
}

std::string animated_video(std::string_view id) {
  return fmt::format("bytes://demo/animation-{}.mp4", animation_number(id));
}

std::string_view file_at(std::string_view address) {
  if (const auto file = std::ranges::find(FILES, address, &File::address); file != std::end(FILES))
    return file->file.text();
  for (const auto& [server, path, file] : STICKERS)
    if (address.starts_with(server) && address.substr(server.size()).starts_with(path)) return file.text();
  if (!address.starts_with(addresses::MEDIA)) return {};
  address.remove_prefix(addresses::MEDIA.size());
  for (size_t i = 0; i < std::size(SIBLINGS); ++i)
    if (address.starts_with(SIBLINGS[i].path)) return sibling_drawing(i);
  return {};
}

}
