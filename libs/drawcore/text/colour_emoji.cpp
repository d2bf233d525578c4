/*
 * Shapes an emoji with HarfBuzz in the system's colour font and returns the PNG data stored for
 * the resulting glyph. Calls share one font, which is opened at the first call.
 */
#include "drawcore/text/colour_emoji.h"

#include <memory>

#include <hb-ot.h>
#include <hb.h>

#include "drawcore/text/font_file.h"

namespace drawcore::text {
namespace {

hb_font_t* emoji_font() {
  static hb_font_t* const font = [] {
    const auto bytes = font::map_font_file("/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf");
    // HarfBuzz reads these bytes in place, so they must stay mapped as long as the font is used.
    hb_blob_t* blob = hb_blob_create(reinterpret_cast<const char*>(bytes.data()), unsigned(bytes.size()),
                                     HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    hb_face_t* face = hb_face_create(blob, 0);
    hb_font_t* made = hb_font_create(face);
    // An immutable font can be shaped with from several threads at once.
    hb_font_make_immutable(made);
    // The font holds its own reference to the face, and the face to the blob; these calls give up
    // the local ones.
    hb_face_destroy(face);
    hb_blob_destroy(blob);
    return made;
  }();
  return font;
}

std::string without_style_selectors(std::string_view cluster) {
  constexpr std::string_view EMOJI_STYLE = "\uFE0F";
  std::string text(cluster);
  // The search goes on at the same place, since erasing moves the next selector there.
  for (size_t at = text.find(EMOJI_STYLE); at != text.npos; at = text.find(EMOJI_STYLE, at))
    text.erase(at, EMOJI_STYLE.size());
  return text;
}

}

std::string emoji_png(std::string_view cluster) {
  const std::string text = without_style_selectors(cluster);
  const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(hb_buffer_create(), hb_buffer_destroy);
  hb_buffer_add_utf8(buffer.get(), text.data(), int(text.size()), 0, int(text.size()));
  // Shaping needs a direction and a script, which are taken from the text itself.
  hb_buffer_guess_segment_properties(buffer.get());
  hb_shape(emoji_font(), buffer.get(), nullptr, 0);
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  // More than one: the font doesn't know this combination.
  if (count != 1 || glyphs[0].codepoint == 0) return {};
  const std::unique_ptr<hb_blob_t, void (*)(hb_blob_t*)> png(
      hb_ot_color_glyph_reference_png(emoji_font(), glyphs[0].codepoint), hb_blob_destroy);
  unsigned length = 0;
  const char* bytes = hb_blob_get_data(png.get(), &length);
  // The bytes belong to the blob, so they are copied before it is released. A glyph without a PNG
  // gives length 0 and an empty string.
  return {bytes, length};
}

}
