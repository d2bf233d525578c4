/*
 * Draws the tab row of the full profile and the section below it. A click on a tab only writes
 * `selected`; draw_section then turns the section it is given into friends, servers, games or
 * activities.
 */
#include "ui/profile/full_profile_tabs.h"

#include <algorithm>

#include "store/presences.h"
#include "style/fonts.h"
#include "ui/profile/sections/activity_card.h"
#include "ui/profile/sections/games_card.h"
#include "ui/profile/sections/mutual_lists.h"
#include "ui/profile/sections/recent_activity.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/tabs.h"

namespace ui::profile {
namespace {

void draw_no_activity(App& app, Ui& ui, const ShownPerson& shown) {
  // Three tenths of the visible height, but at least 40: a height of 500 gives 150, one of 100
  // gives 40.
  ui.space(std::max(40.f, ui.clip_rect().height() * 0.3f));
  ui.centered_column([&](Ui& ui) {
    ui.spacing().y = 0;
    label(
        ui,
        i18n::translate_format("{name} doesn’t have any activity to share here", {{"name", display_name(shown.user)}}),
        fonts::medium(17), shown.colours.header_primary);
    ui.space(6);
    label(ui, "No activity shared yet – drop them a friendly hello to start chatting", fonts::plain(14),
          shown.colours.text_normal);
    if (shown.is_me) return;
    ui.space(16);
    // Put off with `later`, since leaving clears the very state that the profile is being drawn
    // from.
    if (button(ui, "Message", {.kind = ButtonKind::Neutral, .min_size = {96, 32}, .icon = icons::BUBBLE}).clicked())
      app.later([user = shown.id()](App& app) { leave_for_conversation(app, user); });
  });
}

void draw_activities(App& app, Ui& ui, const ShownPerson& shown) {
  bool has_any = false;
  for (const Activity& activity : store::activities(app.store(), shown.id())) {
    // A custom status doesn't count as an activity here, so somebody who has only that can still
    // get the empty notice.
    if (activity.type == ActivityType::Custom) continue;
    has_any = true;
    draw_activity(app, ui, activity, {.user = shown.id(), .colours = shown.colours});
    ui.space(12);
  }
  // The recent activity must stay on the left of `&&`: it is drawn by this call, which would be
  // skipped if `has_any` were tested first.
  if (!draw_recent_activity(app, ui, shown) && !has_any) draw_no_activity(app, ui, shown);
}

}

void draw_tabs(Ui& ui, const palette::Palette& colours, const std::vector<ProfileTab>& tabs,
               std::optional<Section>& selected) {
  TabLook look{.height = 30,
               .font = fonts::bold(14),
               .ink = {quiet_text(colours), colours.header_primary},
               .selected_ink = colours.header_primary,
               .underline = {.lit = colours.header_primary},
               .selected_underline = colours.header_primary};
  // In a narrow window the tabs move closer together.
  std::vector<std::string_view> captions;
  float needed = 0;
  for (const ProfileTab& each : tabs) {
    captions.push_back(each.caption);
    needed += text_width(ui, each.caption, look.font);
  }
  const float room = ui.available_width(), count = float(tabs.size());
  // With four tabs, room for 440 and captions of 420, each gap would be 5 and is raised to 8. The
  // three gaps then take 24, so the captions must fit into 416.
  ui.spacing().x = std::clamp((room - needed) / count, 8.f, 24.f);
  fit_captions(ui, look, captions, room - ui.spacing().x * (count - 1));
  // The id comes from the section, not from the position, so a tab keeps its own when Board
  // appears in front of it after loading.
  for (const ProfileTab& each : tabs)
    ui.scope(ui.id().with(each.section), [&](Ui& ui) {
      if (tab(ui, each.caption, selected == each.section, look).clicked()) selected = each.section;
    });
}

void draw_loading(Ui& ui, float above) {
  ui.space(above);
  ui.centered_column([](Ui& ui) { ui.spinner(); });
}

void draw_section(App& app, Ui& ui, const ShownPerson& shown, Section section) {
  ui.spacing().y = 0;
  // Activity needn't wait for the profile, because current activities come from the store.
  if (shown.is_loading() && section != Section::Activity) return draw_loading(ui, 40);
  switch (section) {
  case Section::MutualFriends:
    return draw_mutual_friends(app, ui, shown);
  case Section::MutualServers:
    return draw_mutual_servers(app, ui, shown);
  case Section::Board:
    return draw_game_board(app, ui, shown);
  case Section::Activity:
    return draw_activities(app, ui, shown);
  }
}

}
