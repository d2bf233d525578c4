#pragma once

#include <cstdint>

#include "discord/model/tag_settings.h"
#include "drawcore/textures.h"
#include "ui/widgets/names.h"

// The pixel pictures of server tags, from resources/tag_badges.txt, shaded in a server's colours.
namespace ui::server_tag {

inline constexpr uint8_t BADGE_COUNT = 41;
inline constexpr uint8_t DEFAULT_BADGE = 6;

// Into a square. The service may know more badges than we do: those show nothing.
void paint_tag_badge(Ui&, const Rect&, uint8_t badge, const BadgeColours& = {}, float opacity = 1);

std::string_view badge_name(uint8_t badge);   // "WATER_DROP"
std::string_view badge_emoji(uint8_t badge);  // what screen readers say for it, in any language
bool has_second_colour(uint8_t badge);
drawcore::RgbaImage badge_image(uint8_t badge, const BadgeColours&, uint32_t side_px);

}
