#include "ui/widgets/whole_image.h"

#include <algorithm>
#include <cmath>

#include "toolkit/images.h"

namespace ui {
namespace {

// A vector drawing is rendered anew for each size, so a box that grows with the window asks for sizes in steps.
float in_steps(float pixels) {
  constexpr float STEP = 64;
  return pixels <= STEP ? pixels : std::ceil(pixels / STEP) * STEP;
}

}

void paint_whole_image(Ui& ui, const Rect& box, std::string_view address, Colour tint, Align2 align) {
  if (address.empty()) return;
  const Vec2 pixels = box.size() * ui.ctx().pixels_per_point();
  const TextureLoad load = ui.ctx().load_texture(address, {.pixels = Vec2{in_steps(pixels.x), in_steps(pixels.y)}});
  const auto* texture = std::get_if<Texture>(&load);
  if (!texture) return;
  const Vec2 size = texture->size * std::min(box.width() / texture->size.x, box.height() / texture->size.y);
  const Vec2 share{float(align.x) / 2, float(align.y) / 2};
  ui.painter().image(texture->key, Rect::from_size(box.min + (box.size() - size) * share, size), {{0, 0}, {1, 1}},
                     tint);
}

}
