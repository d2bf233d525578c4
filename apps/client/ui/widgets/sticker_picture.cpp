#include "ui/widgets/sticker_picture.h"

#include <algorithm>
#include <cmath>

#include "discord/addresses.h"
#include "media/image_addresses.h"

namespace ui {
namespace {

using discord::addresses::MEDIA, discord::addresses::MEDIA_PROXY;

enum Format : uint8_t { Png = 1, Apng, Lottie, Gif };

// Drawings are made for the size in which they are shown.
std::string drawing(Ui& ui, const StickerPicture& sticker, float width) {
  const auto pixels = std::clamp(int(std::lround(width * ui.ctx().pixels_per_point())), 16, 512);
  const std::string address = fmt::format("{}/stickers/{}.json#lottie={}", MEDIA, sticker.id.value, pixels);
  if (sticker.moving)
    if (auto frame = media::moving_frame(address)) return std::move(*frame);
  return media::moving_frame(address + ",still").value_or("");
}

std::string address_of(Ui& ui, const StickerPicture& sticker, float width) {
  const int size = ui.ctx().pixels_per_point() > 1 ? 320 : 160;
  const auto file = [&](std::string_view ending) {
    return fmt::format("{}/stickers/{}.{}?size={}", MEDIA_PROXY, sticker.id.value, ending, size);
  };
  switch (sticker.format) {
  case Png:
    return file("png");
  case Lottie:
    return drawing(ui, sticker, width);
  case Apng:
  case Gif: {
    const std::string moving = file(sticker.format == Gif ? "gif" : "png");
    if (auto frame = sticker.moving ? media::moving_frame(moving + "#anim") : std::nullopt) return std::move(*frame);
    return sticker.format == Gif ? moving : moving + "&passthrough=false";
  }
  default:
    return {};
  }
}

}

void paint_sticker(Ui& ui, const Rect& rect, const StickerPicture& sticker) {
  if (!ui.is_visible(rect)) return;
  const Image image{.uri = address_of(ui, sticker, rect.width()),
                    .size = rect.size(),
                    .fit = Image::Inside,
                    .tint = sticker.tint,
                    .spinner = false};
  if (image.uri.empty() || !image.paint(ui, rect)) ui.painter().rect(rect, CornerRadii::same(8), palette::faint(10));
}

}
