/*
 * Puts a row's marks and a colour into short text. The dot for a colour is chosen by its
 * brightness and saturation first, then by its hue.
 */
#include "ui/widgets/spoken_marks.h"

#include <algorithm>
#include <iterator>

#include <fmt/format.h>

#include "text/i18n.h"

namespace ui {

std::string spoken_marks(bool unread, uint32_t mentions) {
  // Mentions win over unread, so a row with both speaks just the number.
  if (mentions > 0) return i18n::translate_format("{n} mentions", {{"n", mentions}});
  return std::string(unread ? i18n::translate("Unread") : "");
}

std::string spoken_colour(uint32_t rgb) {
  constexpr float GREY = 0.15f, BLACK = 0.2f, BROWN = 0.65f;  // saturation, brightness
  struct Hue {
    float end;  // in degrees
    const char* dot;
  };
  constexpr Hue HUES[] = {{15, "🔴"}, {45, "🟠"}, {70, "🟡"}, {165, "🟢"}, {255, "🔵"}, {320, "🟣"}, {361, "🔴"}};
  const float r = float(rgb >> 16 & 255) / 255, g = float(rgb >> 8 & 255) / 255, b = float(rgb & 255) / 255;
  const float most = std::max({r, g, b}), spread = most - std::min({r, g, b});
  const char* dot = most < 0.5f ? "⚫" : "⚪";
  // Passing both tests means a spread of at least 0.03, so the divisions below are sound.
  if (most >= BLACK && spread >= GREY * most) {
    const float sixth = most == r ? (g - b) / spread : most == g ? 2 + (b - r) / spread : 4 + (r - g) / spread;
    const float hue = (sixth < 0 ? sixth + 6 : sixth) * 60;
    // Finds an entry for any hue, since the last one ends beyond 360.
    const Hue* found = std::ranges::find_if(HUES, [hue](const Hue& each) { return hue < each.end; });
    // #FF8000 and #804000 both have a hue of 30, but the second has a brightness of 0.5 and
    // becomes brown.
    dot = most < BROWN && std::string_view(found->dot) == "🟠" ? "🟤" : found->dot;
  }
  return fmt::format("{} #{:06X}", dot, rgb);
}

}
