#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "discord/model/user.h"
#include "ui/widgets/names.h"

// The pictures, colours and small pieces that the boosts page and its dialogs share.
namespace ui::boosts {

inline constexpr Colour PINK{255, 76, 210, 255};
inline constexpr Colour WARNING_ORANGE{234, 152, 0, 255}, ENABLED_GREEN{94, 180, 121, 255},
    CHECK_GREEN{61, 158, 96, 255};

namespace perk_icons {
inline constexpr char GEM_SLASH[] = "\U000F1060";
inline constexpr char GIF[] = "\U000F1061";
inline constexpr char ROLE[] = "\U000F1062";
inline constexpr char BANNER[] = "\U000F1063";
inline constexpr char FINE[] = "\U000F1064";
inline constexpr char PROBLEM[] = "\U000F1065";
}

struct LevelPerk {
  const char *icon, *text;
};

LineStyle card_outline();
Colour status_ink(Colour);  // fitted to the theme

GalleyRef layout_text(Ui&, std::string_view, const FontSpec&, Colour, float width, float line_height,
                      Align = Align::Min);
void paint_text(Ui&, Vec2 top_left, const GalleyRef&);
void paint_centered_text(Ui&, Vec2 center_top, const GalleyRef&);

// An icon of 18 points and a text behind it, centred together.
void paint_icon_and_text(Ui&, Vec2 center, const char* icon, Colour icon_ink, std::string_view, const FontSpec&,
                         Colour);

void paint_level_gem(Ui&, const Rect&, size_t level_index);
void paint_video_still(Ui&, const Rect&);

// The service's picture; while there is none, a drawing of our own. Without a SKU, it stands for all badge packs.
void paint_perk_picture(Ui&, const Rect&, std::string_view address, std::optional<Snowflake> sku);

// Purple light that falls in from the upper corners.
void paint_banner_gradient(Ui&, const Rect&, const CornerRadii&);

// "Enable • 3" with a gem. With a `blocked_reason`, the button is disabled and shows it as its tooltip.
bool enable_button_at(Ui&, const Rect&, Id, uint32_t cost, std::string_view blocked_reason, bool is_busy);

// A sample message with its avatar, in a box 66 high. Returns the place after the name.
inline constexpr float SAMPLE_HEIGHT = 66;
Vec2 paint_sample_message(Ui&, const Rect&, const User&, std::string_view name, Colour name_ink);
float sample_message_width(Ui&, std::string_view name);

}
