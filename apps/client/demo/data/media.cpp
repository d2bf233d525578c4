#include "demo/data/media.h"

#include <algorithm>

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

// They lie where the service has them, in each size that a client may ask for.
struct Sticker {
  std::string_view server, path;
  const base::CarriedFile& file;
};
const Sticker STICKERS[] = {
    {addresses::MEDIA, "/stickers/823974530686648440.json", carried_demo_sticker_octopus_json},
    {addresses::MEDIA_PROXY, "/stickers/865264423663697941.png?", carried_demo_sticker_dog_png},
    {addresses::MEDIA_PROXY, "/stickers/859902015018237973.png?", carried_demo_sticker_camera_png},
    {addresses::MEDIA_PROXY, "/stickers/1317593362869522502.gif?", carried_demo_sticker_turtle_gif},
};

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
  return {};
}

}
