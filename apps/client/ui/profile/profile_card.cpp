#include "ui/profile/profile_card.h"

#include <algorithm>

#include "app/wishes/settings.h"
#include "style/colour_math.h"
#include "ui/profile/header/profile_banner.h"
#include "ui/profile/header/status_bubble.h"
#include "ui/profile/message_field.h"
#include "ui/profile/popout_host.h"
#include "ui/profile/profile_body.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::profile {
namespace {

// From the picture's upper edge to the name.
constexpr float BODY_BELOW[] = {91, 93, 95, 140};

Margin margin_of(Surface surface, float inset) {
  const float side = inset + 16;
  switch (surface) {
  case Surface::Popout:
    return {.left = side, .right = side, .bottom = side};
  case Surface::Conversation:
    return {.left = side, .right = side, .bottom = 16};
  case Surface::Full:
    return {.left = 32, .right = 24};
  case Surface::Own:
    break;
  }
  return {.left = side, .right = side};
}

void draw_scrolled_body(App& app, Ui& ui, const ShownPerson& shown, float inset) {
  const float most_height = std::max(120.f, ui.ctx().screen_rect().height() - 246 - 2 * inset);
  const ScrollArea area{.id = Id::of("profile_popout_body", shown.id()), .max_size = {1e9f, most_height}};
  area.show(ui, [&](Ui& ui) { draw_body(app, ui, shown); });
}

void draw_edit_button(App& app, Ui& ui, const ShownPerson& shown) {
  const auto theme = shown.profile ? theme_colors(*shown.profile) : std::nullopt;
  const Colour fill = theme ? colour_math::from_rgb(theme->first) : shown.colours.accent;
  const ButtonLook look{.min_size = {ui.available_width(), 32},
                        .icon = icons::EDIT,
                        .icon_room = 20,
                        .bold = false,
                        .fill = Shades{fill, colour_math::mix(fill, palette::black(255), 0.19f)}};
  if (!button(ui, "Edit Profile", look).clicked()) return;
  app.later([](App& app) { app.state<UserPopout>() = {}; });
  app.later(wishes::OpenUserSettings{"PROFILES"});
}

}

void draw_card(App& app, Ui& ui, const ShownPerson& shown, const CardLook& look) {
  ui.spacing() = {};
  ui.set_width(look.width);
  const BannerPlaces places = draw_banner(app, ui, shown, look.width, look.inset);
  draw_status_bubble(app, ui, shown, places);

  const float body = places.avatar.min.y + BODY_BELOW[size_t(shown.surface)];
  ui.space(std::max(0.f, body - ui.cursor().y));
  const Margin margin = margin_of(shown.surface, look.inset);
  Frame{.inner = margin}.show(ui, [&](Ui& ui) {
    ui.set_width(look.width - margin.left - margin.right);
    if (shown.surface == Surface::Popout)
      draw_scrolled_body(app, ui, shown, look.inset);
    else
      draw_body(app, ui, shown);
    if (look.message && !shown.is_me) {
      ui.space(16);
      draw_message_field(app, ui, shown, *look.message, look.answered);
    } else if (look.message) {
      ui.space(16);
      draw_edit_button(app, ui, shown);
    } else if (shown.surface == Surface::Popout || shown.surface == Surface::Conversation) {
      ui.space(12);
    }
  });
}

}
