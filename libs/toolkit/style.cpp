#include "toolkit/style.h"

namespace toolkit {

namespace {

constexpr Colour grey(uint8_t level, uint8_t alpha = 255) {
  return {level, level, level, alpha};
}

// One entry for each look, in the order of look() below.
struct Ramp {
  Colour fill[5], outline[5], text[5];
};

void look(Visuals& visuals, const Ramp& ramp) {
  WidgetLook* const looks[] = {&visuals.noninteractive, &visuals.inactive, &visuals.hovered, &visuals.active,
                               &visuals.open};
  for (size_t i = 0; i < std::size(looks); ++i)
    *looks[i] = {
        .fill = ramp.fill[i],
        .weak_fill = ramp.fill[i],
        .outline = {ramp.outline[i] == Colour{} ? 0.f : 1.f, ramp.outline[i]},
        .foreground = {1, ramp.text[i]},
        .corners = CornerRadii::same(3),
    };
  visuals.window_corners = CornerRadii::same(8);
  visuals.menu_corners = CornerRadii::same(6);
}

}

Visuals Visuals::dark_base() {
  Visuals visuals{
      .selection_fill = {0, 92, 128, 255},
      .selection_outline = {1, {192, 222, 255, 255}},
      .hyperlink = {90, 170, 255, 255},
      .extreme_bg = grey(10),
      .warn = {255, 143, 0, 255},
      .window_shadow = {.offset = {10, 20}, .blur = 15, .colour = grey(0, 96)},
      .popup_shadow = {.offset = {6, 10}, .blur = 8, .colour = grey(0, 96)},
      .window_fill = grey(27),
      .panel_fill = grey(27),
      .window_outline = {1, grey(60)},
  };
  look(visuals, {
                    .fill = {grey(27), grey(60), grey(70), grey(55), grey(45)},
                    .outline = {grey(60), {}, grey(150), grey(255), grey(60)},
                    .text = {grey(140), grey(180), grey(240), grey(255), grey(210)},
                });
  return visuals;
}

Visuals Visuals::light_base() {
  Visuals visuals{
      .selection_fill = {144, 209, 255, 255},
      .selection_outline = {1, {0, 83, 125, 255}},
      .hyperlink = {0, 103, 192, 255},
      .extreme_bg = grey(255),
      .warn = {200, 90, 0, 255},
      .window_shadow = {.offset = {10, 20}, .blur = 15, .colour = grey(0, 25)},
      .popup_shadow = {.offset = {6, 10}, .blur = 8, .colour = grey(0, 25)},
      .window_fill = grey(248),
      .panel_fill = grey(248),
      .window_outline = {1, grey(190)},
  };
  look(visuals, {
                    .fill = {grey(248), grey(230), grey(220), grey(165), grey(220)},
                    .outline = {grey(190), {}, grey(105), grey(0), grey(160)},
                    .text = {grey(80), grey(60), grey(0), grey(0), grey(0)},
                });
  return visuals;
}

}
