#include "ui/badges/badge_row.h"

#include <algorithm>

#include <fmt/format.h>

#include "discord/addresses.h"
#include "style/fonts.h"
#include "ui/badges/badge_card.h"
#include "ui/widgets/tooltips.h"

namespace ui::badges {
namespace {

constexpr float ICON = 20, GAP = 2, PADDING = 4, ROW = 24;
constexpr size_t MOST = 6;  // the others are counted

std::vector<const ProfileBadge*> given_badges(const UserProfile& profile) {
  std::vector<const ProfileBadge*> badges;
  for (const auto* list : {&profile.badges, &profile.guild_badges})
    for (const ProfileBadge& badge : *list) badges.push_back(&badge);
  return badges;
}

// Pictures come all at once, so that the row doesn't change its shape under the reader's eyes.
bool icons_are_ready(Ui& ui, const std::vector<const Badge*>& badges) {
  bool ready = true;
  for (const Badge* badge : std::span(badges).first(std::min(badges.size(), MOST)))
    if (const std::string icon = icon_url(*badge); !icon.empty())
      ready &= !std::holds_alternative<Pending>(ui.ctx().load_texture(icon, {.pixels = Vec2{ICON, ICON}}));
  return ready;
}

std::string icon_of(const ProfileBadge& badge) {
  return fmt::format("{}/badge-icons/{}.png", discord::addresses::MEDIA, badge.icon);
}

void draw_given(Ui& ui, const Rect& box, const profile::ShownPerson& shown, const ProfileBadge& badge) {
  const bool is_link = !shown.is_me && !badge.link.empty();
  Image{.uri = icon_of(badge), .spinner = false}.paint(ui, box);
  const Response icon = ui.interact(box, Id::of("badge", shown.id(), badge.id, shown.surface),
                                    is_link ? Sense::clicks() : Sense::hover());
  icon.describe(is_link ? WidgetNode::Link : WidgetNode::Image, badge.description);
  if (is_link) icon.hand();
  side_tooltip(ui, icon, popout::Side::Above, Caption(badge.description));
  if (icon.clicked()) ui.ctx().open_url(badge.link);
}

void draw_collected(Ui& ui, const Rect& box, const profile::ShownPerson& shown, const Badge& badge) {
  if (const std::string icon = icon_url(badge); !icon.empty()) Image{.uri = icon, .spinner = false}.paint(ui, box);
  const Response icon = ui.interact(box, Id::of("badge", shown.id(), badge.id, shown.surface), Sense::hover());
  icon.describe(WidgetNode::Image, badge.name);
  if (icon.hovered()) show_badge_card(ui, box, badge);
}

// "+2", with their names.
void draw_count(Ui& ui, const Rect& box, const profile::ShownPerson& shown, size_t count, const std::string& names) {
  const Response more = ui.interact(box, Id::of("more_badges", shown.id(), shown.surface), Sense::hover());
  ui.painter().text(box.center(), CENTER, fmt::format("+{}", count), fonts::plain(14), shown.colours.header_primary);
  side_tooltip(ui, more, popout::Side::Above, Caption(names));
}

template <class List, class Draw, class Name>
void draw_icons(Ui& ui, const profile::ShownPerson& shown, const List& badges, Draw draw, Name name) {
  const size_t count = std::min(badges.size(), MOST), hidden = badges.size() - count;
  const float padding = shown.is_app() ? 0 : PADDING;
  const float width = float(count + (hidden > 0)) * (ICON + GAP) - GAP + 2 * padding;
  const Rect row = ui.allocate({width, ROW}).rect;
  if (padding > 0)
    ui.painter().rect(row, CornerRadii::same(8), palette::faint(31), {1, palette::faint(shown.theme ? 10 : 41)});
  Rect box = Rect::from_size({row.min.x + padding, row.center().y - ICON / 2}, {ICON, ICON});
  for (size_t i = 0; i < count; ++i) {
    draw(ui, box, shown, *badges[i]);
    box = box.moved({ICON + GAP, 0});
  }
  if (hidden == 0) return;
  std::string names;
  for (size_t i = count; i < badges.size(); ++i) names += (names.empty() ? "" : "\n") + (*badges[i]).*name;
  draw_count(ui, box, shown, hidden, names);
}

}

void draw_row(App& app, Ui& ui, const profile::ShownPerson& shown) {
  const auto given = shown.profile ? given_badges(*shown.profile) : std::vector<const ProfileBadge*>();
  if (given.empty()) return;
  const auto collected = shown_badges(app, shown.id());
  if (!collected.empty() && icons_are_ready(ui, collected))
    draw_icons(ui, shown, collected, draw_collected, &Badge::name);
  else
    draw_icons(ui, shown, given, draw_given, &ProfileBadge::description);
}

}
