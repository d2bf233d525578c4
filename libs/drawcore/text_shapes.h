#pragma once

#include <span>
#include <vector>

#include "drawcore/shape.h"

namespace drawcore::tessellator {

// What the painting of text depends on.
struct TextTarget {
  float pixels_per_point = 1;
  toolkit::Rect clip = toolkit::Rect::everything();
  PixelSize font_texture{};  // galleys give places in its texels
  bool coarse_culling = true;
  bool snap_text = true;
};

void tessellate_text(const shape::TextSpec&, const TextTarget&, Mesh& out);

// Colour emoji are painted over the blank glyphs that the layout has made for them.
struct EmojiQuad {
  TextureKey texture;
  toolkit::Rect rect;
  Colour colour;
};

std::vector<EmojiQuad> collect_emoji_quads(const shape::TextSpec&, const TextTarget&);
void append_emoji_quads(std::span<const EmojiQuad>, const toolkit::Rect& clip, std::vector<ClipPrimitive>& out);

}
