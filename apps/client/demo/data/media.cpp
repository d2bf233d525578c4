#include "demo/data/media.h"

#include <algorithm>

#include "backend/events/media.h"
#include "base/carried.h"

extern "C" const base::CarriedFile carried_demo_octopus_png, carried_demo_preview_png, carried_demo_flower_png,
    carried_demo_flower_mp4, carried_demo_avatar_0_png, carried_demo_avatar_1_png, carried_demo_avatar_2_png,
    carried_demo_avatar_3_png, carried_demo_avatar_4_png, carried_demo_avatar_5_png, carried_demo_animation_0_gif,
    carried_demo_animation_1_gif, carried_demo_animation_2_gif, carried_demo_animation_3_gif,
    carried_demo_animation_0_mp4, carried_demo_animation_1_mp4, carried_demo_animation_2_mp4,
    carried_demo_animation_3_mp4;

namespace demo::media {
namespace {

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

size_t size_of(std::string_view address) {
  const auto found = std::ranges::find(FILES, address, &File::address);
  return found == std::end(FILES) ? 0 : found->file.size;
}

void serve(const backend::EventSender& events) {
  for (const auto& [address, file] : FILES) {
    events.send(backend::events::BytesServed{std::string(address), std::make_shared<const std::string>(file.text())});
  }
}

}
