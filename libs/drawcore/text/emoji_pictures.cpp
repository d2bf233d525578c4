/*
 * Makes square RGBA pictures of emoji from a colour font built into the program. HarfBuzz shapes
 * the text to a single glyph, libpng decodes the PNG stored for that glyph, and `fit` halves it
 * and centres it. `has_emoji_picture` stops after the first step, so it tells that a glyph exists,
 * not that its picture can be decoded. All calls share one immutable font.
 */
#include "drawcore/text/emoji_pictures.h"

#include <memory>
#include <string>
#include <vector>

#include <hb-ot.h>
#include <hb.h>
#include <png.h>

#include "base/carried.h"

extern "C" const base::CarriedFile carried_noto_color_emoji;

namespace drawcore::text {
namespace {

constexpr std::string_view VARIATION_SELECTOR = "\uFE0F";
constexpr uint32_t SIDE = 72;

// Turns a release function into a type, so the pointers below need no deleter passed in and take
// no extra space for one.
template <auto destroy> struct Destroy {
  void operator()(auto* thing) const { destroy(thing); }
};
using Blob = std::unique_ptr<hb_blob_t, Destroy<hb_blob_destroy>>;
using Buffer = std::unique_ptr<hb_buffer_t, Destroy<hb_buffer_destroy>>;

hb_font_t* open_font() {
  const auto [begin, size] = carried_noto_color_emoji;
  // The bytes are used where they lie, without a copy. On return `file` gives up its reference,
  // but the face keeps the blob alive.
  const Blob file(
      hb_blob_create(reinterpret_cast<const char*>(begin), unsigned(size), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
  hb_face_t* face = hb_face_create(file.get(), 0);
  hb_font_t* font = hb_font_create(face);
  hb_face_destroy(face);
  hb_font_make_immutable(font);
  return font;
}

hb_font_t* emoji_font() {
  // Opened by the first caller, while others wait; it stays open until the program ends.
  static hb_font_t* const font = open_font();
  return font;
}

// 0: the font has no single glyph for it.
hb_codepoint_t glyph_of(std::string_view cluster) {
  std::string plain(cluster);
  // Without the selectors, an emoji gives the same glyph whether or not it was written with one.
  for (size_t at; (at = plain.find(VARIATION_SELECTOR)) != plain.npos;) plain.erase(at, VARIATION_SELECTOR.size());

  const Buffer buffer(hb_buffer_create());
  hb_buffer_add_utf8(buffer.get(), plain.data(), int(plain.size()), 0, int(plain.size()));
  hb_buffer_guess_segment_properties(buffer.get());
  hb_shape(emoji_font(), buffer.get(), nullptr, 0);
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  // Several glyphs mean that the font would draw the parts side by side, as for two emoji in a
  // row.
  return count == 1 ? glyphs[0].codepoint : 0;
}

std::optional<RgbaImage> decode_png(const Blob& png) {
  unsigned size = 0;
  const char* bytes = hb_blob_get_data(png.get(), &size);
  png_image header{.version = PNG_IMAGE_VERSION};
  if (size == 0 || !png_image_begin_read_from_memory(&header, bytes, size)) return {};
  // Must stand between the two reads: the first fills in the file's own format, and the buffer
  // size below depends on the one set here.
  header.format = PNG_FORMAT_RGBA;
  std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(header));
  if (!png_image_finish_read(&header, nullptr, pixels.data(), 0, nullptr)) return {};
  // PNG keeps colours unmultiplied by alpha, hence this way of building the image.
  return RgbaImage::from_unmultiplied({header.width, header.height}, pixels);
}

// Halves the picture's size and centres it in a square.
std::optional<RgbaImage> fit(const RgbaImage& picture) {
  // A picture of 136 × 128 becomes 68 × 64 and is placed 2 from the left and 4 from the top. An
  // odd last row or column is dropped.
  const uint32_t width = picture.width / 2, height = picture.height / 2;
  // A larger picture would also make the unsigned margins below wrap round.
  if (width > SIDE || height > SIDE) return {};
  RgbaImage square{SIDE, SIDE, std::vector<Colour>(SIDE * SIDE)};
  for (uint32_t y = 0; y < height; ++y) {
    const Colour* from = &picture.pixels[size_t(2) * y * picture.width];
    Colour* to = &square.pixels[(y + (SIDE - height) / 2) * SIDE + (SIDE - width) / 2];
    for (uint32_t x = 0; x < width; ++x, from += 2, ++to) {
      const Colour* below = from + picture.width;
      const auto mean = [&](uint8_t Colour::* c) {
        // Adding 2 rounds to the nearest value: 10, 10, 11 and 11 give 44 / 4 = 11.
        return uint8_t((from[0].*c + from[1].*c + below[0].*c + below[1].*c + 2) / 4);
      };
      *to = {mean(&Colour::r), mean(&Colour::g), mean(&Colour::b), mean(&Colour::a)};
    }
  }
  return square;
}

}

bool has_emoji_picture(std::string_view cluster) {
  return glyph_of(cluster) != 0;
}

std::optional<RgbaImage> emoji_picture(std::string_view cluster) {
  const hb_codepoint_t glyph = glyph_of(cluster);
  if (!glyph) return {};
  const auto picture = decode_png(Blob(hb_ot_color_glyph_reference_png(emoji_font(), glyph)));
  return picture ? fit(*picture) : std::nullopt;
}

}
