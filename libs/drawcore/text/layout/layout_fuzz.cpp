/*
 * Lays out arbitrary bytes as text, walks all places of a cursor in the result and builds its
 * meshes. The same fonts serve run after run, so their caches and atlas carry over from one input
 * to the next.
 */
#include <cstdint>
#include <cstring>

#include "drawcore/text/emoji_cluster.h"
#include "drawcore/text/fonts.h"
#include "drawcore/text_shapes.h"

using namespace drawcore;
using namespace drawcore::text;

namespace {

struct AnyImage : EmojiImageSource {
  std::optional<TextureKey> texture_for(std::string_view) override { return TextureKey{TextureKey::Managed, 1}; }
};

}

// The first bytes choose the options of the job. The rest is its text, in two sections.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static fonts::Fonts fonts = [] {
    install_emoji_images(std::make_shared<AnyImage>());
    return fonts::Fonts(1.5f, 2048, FontCatalog::built_in());
  }();
  // Bytes 0 to 5 hold the options and the text starts at byte 6, so a shorter input has nothing to
  // lay out.
  if (size < 6) return 0;
  const std::string_view text(reinterpret_cast<const char*>(bytes) + 6, size - 6);
  // Bits of one byte serve several options: 0x13 in byte 1 gives 3 rows (0x13 % 8) and sets
  // fills_rows (bit 16).
  TextJob job{.max_width = float(bytes[0]) * 2,
              .max_rows = bytes[1] & 8 ? TextJob().max_rows : bytes[1] % 8u,
              .break_anywhere = bool(bytes[2] & 1),
              .fills_rows = bool(bytes[1] & 16),
              .break_on_newline = bool(bytes[2] & 2),
              .own_direction = bool(bytes[2] & 16),
              .align = toolkit::Align(bytes[3] % 3),
              .justify = bool(bytes[2] & 4),
              .round = bool(bytes[2] & 8)};
  SectionFormat format{
      .font = {float(bytes[4])}, .letter_spacing = float(bytes[5] % 5), .colour = {255, 255, 255, 255}};
  // The cut counts bytes, so it may fall inside a UTF-8 sequence and leave both sections with a
  // broken one.
  job.append(text.substr(0, text.size() / 2), 0, format);
  format.underline = {1, format.colour};
  format.background = {1, 2, 3, 4};
  format.object = bytes[2] >> 7;
  format.stays_whole = bytes[2] & 32;
  if (bytes[2] & 64) format.room = 30;
  job.append(text.substr(text.size() / 2), float(bytes[5] % 3) * 10, format);

  const auto galley = fonts.layout(job);
  const TextCursor end = galley->end_cursor();
  // The end cursor is a place too, so its index is included.
  for (size_t i = 0; i <= end.index; ++i) {
    galley->caret_rect_at_char(i, i % 2);
  }
  galley->cursor_from_pos({float(bytes[0]), float(bytes[1])});
  Mesh mesh;
  const tessellator::TextTarget target{.pixels_per_point = 1.5f, .font_texture = fonts.atlas_size()};
  const shape::TextSpec shape{.galley = galley};
  tessellator::tessellate_text(shape, target, mesh);
  tessellator::collect_emoji_quads(shape, target);
  fonts.begin_frame(1.5f, 2048);
  return 0;
}
