/*
 * Draws the parts of a profile that sit below the name: an add button for bots, the bio and the
 * current activity. Each section tests the surface and the data before it takes any space, so a
 * caller needs no conditions of its own. The bio is measured at its full height but shown in full
 * only on the Full surface. Opening the full profile from here goes through app.later instead of
 * happening in the middle of drawing.
 */
#include "ui/profile/sections/body_sections.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "discord/addresses.h"
#include "store/presences.h"
#include "style/fonts.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/sections/activity_card.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::profile {
namespace {

// The bio of the server profile, else the global one.
std::string_view bio_of(const UserProfile* profile) {
  // Without a profile the result is empty, which draw_bio takes as nothing to draw.
  if (!profile) return {};
  // The server entry stands first, so a server bio of only spaces falls through to the global one.
  // Trimming serves the test alone; the text itself is returned untrimmed.
  for (const auto* meta : {&profile->guild_member_profile, &profile->user_profile})
    if (*meta && !text::trim((*meta)->bio).empty()) return (*meta)->bio;
  return text::trim(profile->user.bio).empty() ? std::string_view() : std::string_view(profile->user.bio);
}

void draw_words(App& app, Ui& ui, const ShownPerson& shown, std::string_view bio) {
  // This changes the spacing of the Ui it is given, so draw_bio passes a nested one: a scope on
  // the Full surface, a child elsewhere.
  ui.spacing().y = 0;
  const Message nobody{.guild_id = shown.guild};
  rich_text::draw_markdown(app, ui, nobody, bio,
                           {.size = 14, .colour = shown.colours.text_normal, .line_height = 18, .emoji_size = 19.25f});
}

void draw_bio_link(App& app, Ui& ui, const ShownPerson& shown) {
  ui.space(8);
  // User and guild are captured by value, because the reference to shown need not be valid when
  // the queued call runs.
  if (inline_link(ui, "View Full Bio", fonts::plain(12), shown.colours.header_primary).clicked())
    app.later([user = shown.user, guild = shown.guild](App& app) { open_full_profile(app, user, guild); });
}

}

std::string add_app_url(Snowflake application) {
  return fmt::format("{}/oauth2/authorize?client_id={}", discord::addresses::WEB, to_string(application));
}

void draw_add_app(Ui& ui, const ShownPerson& shown) {
  const bool is_here = shown.surface == Surface::Popout || shown.surface == Surface::Conversation;
  if (!is_here || !shown.user.bot || shown.user.system) return;
  ui.space(12);
  const ButtonLook look{.kind = ButtonKind::Neutral,
                        .min_size = {ui.available_width(), 32},
                        .icon = icons::ADD,
                        .icon_room = 20,
                        .bold = false,
                        .ink = shown.colours.header_primary,
                        .line = {1, palette::current().border}};
  if (button(ui, "Add App", look).clicked()) ui.ctx().open_url(add_app_url(shown.id()));
}

void draw_bio(App& app, Ui& ui, const ShownPerson& shown) {
  // ABOVE is indexed by the number of the Surface value, so its order has to match that enum and a
  // new surface needs an entry here. SHORT is three lines of the 18 that draw_words sets.
  constexpr float ABOVE[] = {12, 7, 20, 24}, SHORT = 54;
  const std::string_view bio = bio_of(shown.profile);
  if (bio.empty()) return;
  ui.space(ABOVE[size_t(shown.surface)]);
  if (shown.surface == Surface::Full) {
    ui.scope([&](Ui& ui) { draw_words(app, ui, shown, bio); });
    return;
  }
  // Three lines show here; where more follow, a link leads to them.
  const Vec2 corner = ui.cursor();
  const float width = ui.available_width();
  // The child is 4000 high so that the text can lay itself out in full, while the clip rectangle
  // shows only the first 54. The rectangle that comes back therefore tells the true height.
  const Rect words = ui.child({.rect = Rect::from_size(corner, {width, 4000})}, [&](Ui& ui) {
                         ui.set_clip_rect(ui.clip_rect().intersect(Rect::from_size(corner, {width, SHORT})));
                         draw_words(app, ui, shown, bio);
                       }).rect;
  // Only the visible part takes room in the parent: a bio 36 high takes 36, one 90 high takes 54.
  ui.allocate({width, std::min(words.height(), SHORT)});
  // The extra 1 absorbs fractions in the measured height: 54.5 gets no link, a fourth line at 72
  // does.
  if (words.height() > SHORT + 1) draw_bio_link(app, ui, shown);
}

void draw_current_activity(App& app, Ui& ui, const ShownPerson& shown) {
  if (shown.surface == Surface::Full) return;
  const auto activities = store::activities(app.store(), shown.id());
  // A custom status is stored as an activity too, so it is passed over to find the first real one.
  const auto first =
      std::ranges::find_if(activities, [](const Activity& activity) { return activity.type != ActivityType::Custom; });
  if (first == activities.end()) return;
  ui.space(10);
  draw_activity(app, ui, *first, {.user = shown.id(), .colours = shown.colours, .compact = true});
}

}
