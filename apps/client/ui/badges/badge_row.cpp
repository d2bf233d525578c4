/*
 * Draws the row of badges for a profile. It gathers either the badges the person collected or,
 * until those and their pictures are ready, the ones the service gave, and turns both kinds into
 * the same drawable form. The row then places up to six of them, the client's own badge if the
 * user has one, and a count of the rest. The drawables refer to badges held by the profile or the
 * loaded list, so they are built anew for each drawing and not kept.
 */
#include "ui/badges/badge_row.h"

#include <algorithm>
#include <functional>
#include <span>

#include <fmt/format.h>

#include "app/wishes/badges.h"
#include "discord/addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/badges/badge_card.h"
#include "ui/widgets/app_logo.h"
#include "ui/widgets/label.h"
#include "ui/widgets/tooltips.h"
#include "ui/widgets/whole_image.h"

namespace ui::badges {
namespace {

constexpr float ICON = 20, GAP = 2, PADDING = 4, ROW = 24;
constexpr size_t MOST = 6;  // the others are counted

// The name and icon are copies for the count's tooltip; draw refers to the badge itself, which
// must outlive it.
struct Shown {
  std::string name, icon;
  std::function<void(Ui&, const Rect&, Id)> draw;
};

// Pictures come all at once, so that the row doesn't change its shape under the reader's eyes.
bool icons_are_ready(Ui& ui, const std::vector<const Badge*>& badges) {
  // There is no early return, so the pictures are all requested in the same frame. Anything but
  // Pending counts as ready: a picture that failed to load doesn't hold back the row for good.
  bool ready = true;
  for (const Badge* badge : std::span(badges).first(std::min(badges.size(), MOST)))
    if (const std::string icon = icon_url(*badge); !icon.empty())
      ready &= !std::holds_alternative<Pending>(ui.ctx().load_texture(icon, {.pixels = Vec2{ICON, ICON}}));
  return ready;
}

// Only the user's own badge takes clicks, which open the badge page at that badge; on other
// people's, hovering shows the card.
Shown collected(App& app, const Badge& badge, bool is_mine) {
  return {badge_title(badge), icon_url(badge), [&app, &badge, is_mine](Ui& ui, const Rect& box, Id id) {
            if (const std::string icon = icon_url(badge); !icon.empty()) Image{.uri = icon}.paint(ui, box);
            const Response response = ui.interact(box, id, is_mine ? Sense::clicks() : Sense::hover()).hand();
            response.describe(is_mine ? WidgetNode::Button : WidgetNode::Image, badge.name);
            if (response.hovered()) show_badge_card(ui, box, badge);
            if (response.clicked()) app.later(wishes::OpenBadgePage{badge.id});
          }};
}

// The badge's tooltip, which is dark in every theme.
void draw_description(Ui& ui, const ProfileBadge& badge, const std::string& icon) {
  constexpr Colour QUIET{219, 222, 225, 255};
  ui.row([&](Ui& ui) {
    ui.spacing() = {10, 2};
    Image{.uri = icon}.paint(ui, ui.allocate({32, 32}).rect);
    // Null for a badge that isn't a subscription's, which then shows its description alone. An id
    // of premium_tenure_12 gets "Nitro Platinum" above the description.
    const char* title = nitro_title(badge.id);
    if (!title) return void(label(ui, badge.description, fonts::bold(13.5f), palette::WHITE));
    ui.column([&](Ui& ui) {
      label(ui, title, fonts::bold(14), palette::WHITE);
      label(ui, badge.description, fonts::plain(12.5f), QUIET);
    });
  });
}

// A badge that the service gave to somebody. A click on somebody else's badge leads to where it can be earned.
Shown given(App& app, const ProfileBadge& badge, bool is_mine) {
  const std::string icon = fmt::format("{}/badge-icons/{}.png", discord::addresses::MEDIA, badge.icon);
  // One's own badge is clickable even without a link, since it opens the badge page. Somebody
  // else's senses clicks only if it has a link, so an empty address is never opened.
  return {badge.description, icon,
          [&app, &badge, icon, is_mine, is_link = is_mine || !badge.link.empty()](Ui& ui, const Rect& box, Id id) {
            Image{.uri = icon}.paint(ui, box);
            const Response response = ui.interact(box, id, is_link ? Sense::clicks() : Sense::hover());
            response.describe(is_link ? WidgetNode::Link : WidgetNode::Image, badge.description);
            if (is_link) response.hand();
            side_tooltip(ui, response, popout::Side::Above, {}, [&](Ui& ui) { draw_description(ui, badge, icon); });
            if (response.clicked()) is_mine ? app.later(wishes::OpenBadgePage{}) : ui.ctx().open_url(badge.link);
          }};
}

std::vector<Shown> badges_of(App& app, Ui& ui, const Wearer& wearer) {
  std::vector<Shown> badges;
  // Without badges from the service the row has none at all, and the collected ones aren't even
  // requested.
  if (!wearer.profile || (wearer.profile->badges.empty() && wearer.profile->guild_badges.empty())) return badges;
  const auto own = shown_badges(app, wearer.id);
  // While the list or one of the first pictures is pending, the service's badges below stand in.
  if (!own.empty() && icons_are_ready(ui, own)) {
    for (const Badge* badge : own) badges.push_back(collected(app, *badge, wearer.is_me));
    return badges;
  }
  for (const auto* list : {&wearer.profile->badges, &wearer.profile->guild_badges})
    for (const ProfileBadge& badge : *list) badges.push_back(given(app, badge, wearer.is_me));
  return badges;
}

void draw_client_badge(Ui& ui, const Rect& box, Id id, const app::ClientUser& user) {
  paint_app_logo(ui, box.grown(-1), palette::current().accent);
  if (ui.interact(box, id, Sense::hover()).describe(WidgetNode::Image, "TalVerno").hovered())
    show_client_card(ui, box, user);
}

// "+2" for the badges that have no room; a tooltip names them.
void draw_count(Ui& ui, const Rect& box, Id id, std::span<const Shown> others, Colour colour) {
  ui.painter().text(box.center(), CENTER, fmt::format("+{}", others.size()), fonts::plain(14), colour);
  side_tooltip(ui, ui.interact(box, id, Sense::hover()), popout::Side::Above, {}, [&](Ui& ui) {
    ui.spacing() = {8, 6};
    for (const Shown& badge : others)
      ui.row([&](Ui& ui) {
        paint_whole_image(ui, ui.allocate({ICON, ICON}).rect, badge.icon);
        label(ui, badge.name, fonts::medium(14), palette::WHITE);
      });
  });
}

}

void draw_row(App& app, Ui& ui, const Wearer& wearer) {
  const std::vector<Shown> badges = badges_of(app, ui, wearer);
  const auto client = wearer.is_app ? std::nullopt : app::find_client_user(app, wearer.id);
  // The count takes a place of its own after the six. Eight badges without a client badge make 6 +
  // 1 = 7 places, and a framed row of 7 * 22 - 2 + 8 = 160 wide.
  const size_t first = std::min(badges.size(), MOST), places = first + (badges.size() > first) + client.has_value();
  if (places == 0) return;
  const float padding = wearer.is_app ? 0 : PADDING;
  const Rect row = ui.allocate({float(places) * (ICON + GAP) - GAP + 2 * padding, ROW}).rect;
  if (padding > 0)
    ui.painter().rect(row.grown(-0.5f), CornerRadii::same(8), palette::faint(31),
                      {1, palette::faint(wearer.on_theme ? 10 : 41)});

  Rect box = Rect::from_size({row.min.x + padding, row.center().y - ICON / 2}, {ICON, ICON});
  // Each call uses up a number, so call it once per thing drawn. The wearer's id and the parent's
  // keep the ids of different rows apart.
  auto next_id = [&, place = 0]() mutable { return Id::of("badge", ui.id(), wearer.id, place++); };
  const auto step = [&] { box = box.moved({ICON + GAP, 0}); };
  for (const Shown& badge : std::span(badges).first(first)) {
    badge.draw(ui, box, next_id());
    step();
  }
  if (client) {
    draw_client_badge(ui, box, next_id(), *client);
    step();
  }
  if (badges.size() > first) draw_count(ui, box, next_id(), std::span(badges).subspan(first), wearer.ink);
}

}
