#include "media/net_images/decode_limits.h"

#include <algorithm>
#include <bit>

#include "imaging/decode.h"

namespace net_images {
namespace {

bool is_animated_webp(std::string_view file) {
  constexpr size_t KIND = 12, FLAGS = 20;
  constexpr char HAS_ANIMATION = 2;
  return file.substr(KIND).starts_with("VP8X") && file.size() > FLAGS && file[FLAGS] & HAS_ANIMATION;
}

// How many pictures of the full size a decoder holds at once.
size_t copies_needed(std::string_view file, bool as_animation) {
  switch (imaging::format_of(file)) {
  case imaging::Format::Jpeg:
    return imaging::is_progressive_jpeg(file) ? 2 : 1;
  case imaging::Format::Png:
    return as_animation && imaging::is_animated_png(file) ? 4 : 1;
  case imaging::Format::WebP:
    return as_animation || is_animated_webp(file) ? 4 : 2;
  default:
    return 4;
  }
}

}

size_t pixels_to_keep(toolkit::SizeHint hint) {
  constexpr float SPARE = 1.5f;  // a picture that fills its box may be larger than the box
  if (!hint.pixels) return MOST_KEPT_PIXELS;
  const float wanted = hint.pixels->x * hint.pixels->y * hint.scale * hint.scale * SPARE;
  return wanted > FEWEST_KEPT_PIXELS ? std::bit_ceil(size_t(std::min<float>(wanted, MOST_KEPT_PIXELS)))
                                     : FEWEST_KEPT_PIXELS;
}

Result<size_t> bytes_to_decode(std::string_view file, bool as_animation) {
  constexpr size_t MOST = 256 << 20;
  const auto size = imaging::size_of(file);
  if (imaging::is_too_big(file)) return std::unexpected(size.error());
  if (!size) return 0;  // a video, or a damaged file, which the decoder reports
  const size_t bytes = size->pixels() * 4 * copies_needed(file, as_animation);
  if (bytes > MOST) return std::unexpected(base::Error{"the picture is too big to show"});
  return bytes + file.size();
}

}
