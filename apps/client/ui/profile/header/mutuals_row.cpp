/*
 * Draws up to two clickable groups, mutual friends and mutual servers, each with a few overlapping
 * pictures and a counted caption. draw_mutuals decides which groups appear and how large they are,
 * and draw_group lays out either kind, leaving the pictures to a callback. A click opens the full
 * profile at the section of that group. Nothing is drawn on the full profile itself, for the
 * user's own profile, or before the profile is loaded.
 */
#include "ui/profile/header/mutuals_row.h"

#include <algorithm>

#include "base/text/strings.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/sections/mutual_lists.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"

namespace ui::profile {
namespace {

// The step is smaller than the picture, so neighbours overlap by 3.
constexpr float PICTURE = 16, STEP = 13;
constexpr size_t MOST_PICTURES = 3;

struct Group {
  Section section;  // of the full profile
  std::string caption;
  size_t pictures = 0;
};

void paint_friend(Ui& ui, const ShownPerson& shown, const Rect& box, const User& user, bool is_first) {
  // A disc in the background colour, 1.5 wider than the picture, cuts a visible gap into the
  // picture before it. This relies on painting from left to right.
  if (!is_first) ui.painter().circle(box.center(), PICTURE / 2 + 1.5f, shown.behind);
  paint_avatar(ui, box, user);
}

void paint_server(Ui& ui, const ShownPerson& shown, const Rect& box, const Guild& guild, bool is_first) {
  if (!is_first) ui.painter().rect(box.grown(1.5f), CornerRadii::same(5), shown.behind);
  const std::string icon = media::guild_icon_url(guild, 32);
  // Without an icon, or while it can't be painted, a faint tile with the first initial of the
  // server takes its place.
  if (!icon.empty() && paint_image_fit(ui, box, icon, CornerRadii::same(4))) return;
  ui.painter().rect(box, CornerRadii::same(4), palette::faint(41));
  paint_initials(ui, box.center(), text::initials(guild.name, 1), fonts::plain(8), shown.colours.text_normal);
}

void draw_group(App& app, Ui& ui, const ShownPerson& shown, const Group& group, float text_size, float height,
                FunctionRef<void(size_t, const Rect&)> paint) {
  const FontSpec font = fonts::plain(text_size);
  // Room for the pictures plus 4 before the caption: three pictures need 2 * 13 + 16 + 4 = 46.
  // Zero is handled apart, since group.pictures - 1 would wrap around in an unsigned type.
  const float strip = group.pictures == 0 ? 0 : float(group.pictures - 1) * STEP + PICTURE + 4;
  const float width = strip + caption_size(ui.painter(), group.caption, font).x;
  // One cell covers pictures and caption, so both react to the same click.
  const Response response = ui.allocate({width, height}, Sense::clicks());
  const Vec2 left{response.rect.min.x, response.rect.center().y};
  for (size_t i = 0; i < group.pictures; ++i)
    paint(i, Rect::from_size(left + Vec2{STEP * float(i), -PICTURE / 2}, {PICTURE, PICTURE}));
  const Colour colour = shown.colours.header_secondary;
  const Rect text = ui.painter().text(left + Vec2{strip, 0}, LEFT_CENTER, group.caption, font, colour);
  const float line = text.max.y - 1.5f;
  // The underline runs below the caption only, not below the pictures.
  if (is_lit(response)) ui.painter().segment({text.min.x, line}, {text.max.x, line}, {1, colour});
  if (response.hand().describe(WidgetNode::Button, group.caption).clicked())
    app.later([user = shown.user, guild = shown.guild, section = group.section](App& app) {
      open_full_profile(app, user, guild, section);
    });
}

std::vector<const Guild*> first_servers(const store::Store& store, const std::vector<MutualGuild>& mutual) {
  std::vector<const Guild*> known;
  for (const MutualGuild& entry : mutual)
    if (const Guild* guild = store::guild(store, entry.id); guild && known.size() < MOST_PICTURES)
      known.push_back(guild);
  return known;
}

}

void draw_mutuals(App& app, Ui& ui, const ShownPerson& shown) {
  // Indexed by the numeric value of the surface, so the entries must keep the order of that enum.
  constexpr float SPACE[] = {12, 12, 8, 0};
  if (shown.surface == Surface::Full || shown.is_me || !shown.profile) return;
  const UserProfile& profile = *shown.profile;
  const size_t friends = mutual_friends(profile), servers = profile.mutual_guilds.size();
  if (friends + servers == 0) return;

  const bool has_both = friends > 0 && servers > 0;
  // Two groups share one line, so they get smaller text and a lower row than a single one.
  const float text_size = has_both ? 12 : 14, height = has_both ? 24 : 27;
  ui.space(SPACE[size_t(shown.surface)]);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 0;
    if (friends > 0) {
      const Group group{Section::MutualFriends, count_label(friends, "", "1 Mutual Friend", "{n} Mutual Friends"),
                        std::min(profile.mutual_friends.size(), MOST_PICTURES)};
      draw_group(app, ui, shown, group, text_size, height,
                 [&](size_t i, const Rect& box) { paint_friend(ui, shown, box, profile.mutual_friends[i], i == 0); });
    }
    if (has_both) ui.painter().circle(ui.allocate({16, height}).rect.center(), 2, shown.colours.header_secondary);
    if (servers > 0) {
      // Next to a friends group the servers go without pictures. The vector must outlive
      // draw_group, whose callback indexes it.
      const auto known = has_both ? std::vector<const Guild*>() : first_servers(app.store(), profile.mutual_guilds);
      const Group group{Section::MutualServers, count_label(servers, "", "1 Mutual Server", "{n} Mutual Servers"),
                        known.size()};
      draw_group(app, ui, shown, group, text_size, height,
                 [&](size_t i, const Rect& box) { paint_server(ui, shown, box, *known[i], i == 0); });
    }
  });
}

}
