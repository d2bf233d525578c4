/*
 * Keeps whose full profile is open, and draws it as a dimmed popout in the window's centre.
 * Opening and closing only change the state; draw_full_profile reads it in each frame, looks the
 * person up again and picks the app card for a bot or the tabbed body for others.
 */
#include "ui/profile/full_profile_host.h"

#include <algorithm>

#include "app/messages/send_message.h"
#include "toolkit/groups.h"
#include "ui/profile/full_profile.h"
#include "ui/profile/popout_host.h"
#include "ui/profile/sections/app_card.h"
#include "ui/widgets/popout.h"

namespace ui::profile {
namespace {

constexpr uint8_t DIM = 184;

struct FullProfile {
  std::optional<User> user;  // none: closed
  std::optional<Snowflake> guild;
  // Passed by reference to the drawing code, so the chosen tab lasts from frame to frame.
  std::optional<Section> section;
};

// If the window is too narrow or too low, the profile takes its whole width or height.
FullProfilePlan plan_for(Vec2 screen) {
  constexpr Vec2 LEAST{929, 785}, MOST{962, 800};
  constexpr float AROUND = 96, SHARE = 0.455f, LEAST_CARD = 300, MOST_CARD = 400, WIDE = 1025;
  const bool narrow = screen.x < LEAST.x, low = screen.y < LEAST.y;
  // At 1280 by 720 only the height is too small: the size is 962 by 720, with 32 free at the top
  // and square corners. The card would be 538.7 wide and is clamped to 400.
  return {.size = {narrow ? screen.x : std::min(screen.x - AROUND, MOST.x),
                   low ? screen.y : std::min(screen.y - AROUND, MOST.y)},
          .card_width = std::clamp(screen.x * SHARE - (narrow ? 0 : AROUND * SHARE), LEAST_CARD, MOST_CARD),
          .margin = screen.x < WIDE ? 32.f : 48.f,
          .top = low ? 32.f : 0.f,
          .radius = narrow || low ? 0.f : 16.f,
          .is_narrow = narrow,
          .is_low = low};
}

}

void open_full_profile(App& app, const User& user, std::optional<Snowflake> guild, std::optional<Section> section) {
  const User copy = user;  // `user` may be the popout's own, which the next line clears
  app.state<UserPopout>() = {};
  app.state<FullProfile>() = {copy, guild, section};
}

void close_full_profile(App& app) {
  app.state<FullProfile>() = {};
}

bool is_full_profile_open(App& app) {
  return app.state<FullProfile>().user.has_value();
}

void leave_for_conversation(App& app, Snowflake user) {
  close_full_profile(app);
  app::message_user(app, user);
}

void draw_full_profile(App& app, Context& ctx) {
  auto& open = app.state<FullProfile>();
  if (!open.user) return;
  const ShownPerson shown = look_up(app, *open.user, open.guild, Surface::Full);
  const std::string id = "full_profile" + to_string(shown.id());
  const popout::Popout place{.id = id, .side = popout::Side::Centre, .frame = Frame{}, .dim = DIM};
  const bool stays = popout::show(ctx, place, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Dialog, shown.name());
    if (shown.user.bot)
      draw_app_card(app, ui, shown, open.section);
    else
      draw_full_profile_body(app, ui, shown, plan_for(ctx.screen_rect().size()), open.section);
  });
  // Clears user, guild and section together, so nothing of this profile carries over to the next.
  if (!stays) open = {};
}

}
