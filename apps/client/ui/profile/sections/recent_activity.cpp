#include "ui/profile/sections/recent_activity.h"

#include <cmath>
#include <optional>

#include "app/pages.h"
#include "app/people/applications.h"
#include "discord/model/lenient.h"
#include "discord/routes/profiles.h"
#include "style/fonts.h"
#include "text/format/durations.h"
#include "ui/context_menu/context_menu.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/profile_body.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

using json::Value;

struct Chip {
  const char* icon = "";  // none: the circular arrow
  std::string text, hint{};
};

std::vector<Chip> chips_of(const RecentActivity& entry, int64_t now) {
  constexpr int64_t STREAK_LASTS = 48 * 60 * 60;
  std::vector<Chip> chips;
  const auto age = entry.id ? std::optional(now / 1000 - created_ms(*entry.id) / 1000) : std::nullopt;
  if (age) {
    auto [brief, full] = format::relative_time_pair(*age);
    chips.push_back({entry.is_music ? icons::LISTENING : icons::PLAYING, std::move(brief), std::move(full)});
  }
  if (const Value* trait = find_trait(entry, ActivityTrait::FirstTime); trait && (*trait)["first_time"].boolean())
    chips.push_back({icons::NEW_PLAYER, std::string(i18n::translate("New Player"))});
  if (const Value* trait = find_trait(entry, ActivityTrait::Streak)) {
    const uint64_t days = taken<uint64_t>((*trait)["streak_count_days"]).value_or(0);
    if (days >= 3 && age && *age <= STREAK_LASTS)
      chips.push_back({icons::STREAK, i18n::translate_format("{n}x Streak", {{"n", days}}),
                       i18n::translate_format("{n}-day streak\nPlayed {n} days in a row", {{"n", days}})});
  }
  if (const Value* trait = find_trait(entry, ActivityTrait::Trending);
      trait && taken<uint64_t>((*trait)["trending"]).value_or(0) > 0)
    chips.push_back({icons::TRENDING, std::string(i18n::translate("Trending"))});
  if (const Value* trait = find_trait(entry, ActivityTrait::Returned))
    if (std::string text =
            format::returning_after((*trait)["resurrected_last_played"].text(), format::timestamp_of(now));
        !text.empty())
      chips.push_back({nullptr, std::move(text)});
  if (const Value* trait = find_trait(entry, ActivityTrait::Marathon); trait && (*trait)["marathon"].boolean()) {
    const Value* length = find_trait(entry, ActivityTrait::Duration);
    const double seconds = length ? taken<double>((*length)["duration_seconds"]).value_or(0) : 0;
    if (const auto hours = int64_t(std::round(seconds / 3600)); hours > 0)
      chips.push_back({icons::STREAK, i18n::translate_format("{hours}h Marathon", {{"hours", hours}}),
                       i18n::translate_format("Played for {hours}h", {{"hours", hours}})});
  }
  return chips;
}

void draw_chips(Ui& ui, const ShownPerson& shown, Vec2 at, const RecentActivity& entry) {
  const Colour ink = quiet_text(shown.colours);
  for (const Chip& chip : chips_of(entry, format::now_ms())) {
    const Rect icon = Rect::around(at + Vec2{6, 0}, {12, 12});
    if (chip.icon)
      paint_icon(ui.painter(), icon.center(), chip.icon, 12, ink);
    else
      paint_circular_arrow_icon(ui.painter(), icon, ink);
    const Rect text = ui.painter().text(at + Vec2{16, 0}, LEFT_CENTER, chip.text, fonts::plain(12), ink);
    const Rect area{{at.x, at.y - 8}, {text.max.x, at.y + 8}};
    if (!chip.hint.empty())
      tooltip(ui.interact(area, Id::of("activity_chip", entry.id, chip.text), Sense::hover()), Caption(chip.hint));
    at.x = text.max.x + 8;
  }
}

void link(Ui& ui, const Rect& rect, const RecentActivity& entry, const char* kind, const std::string& page,
          std::optional<Colour> line = {}) {
  if (page.empty()) return;
  const Response response = ui.interact(rect, Id::of(kind, entry.id, page), Sense::clicks());
  if (line && is_lit(response))
    ui.painter().segment({rect.min.x, rect.max.y - 1}, {rect.max.x, rect.max.y - 1}, {1, *line});
  response.describe(WidgetNode::Link, page == entry.track || page == entry.album ? entry.title : entry.artist);
  if (response.hand().clicked()) ui.ctx().open_url(page);
}

void draw_picture(App& app, Ui& ui, const ShownPerson& shown, const Rect& box, const RecentActivity& entry) {
  const AppInfo* game = entry.game ? app::find_application(app, *entry.game) : nullptr;
  const std::string address = !entry.picture.empty() ? entry.picture : game ? application_icon_url(*game) : "";
  const auto corners = CornerRadii::same(8);
  ui.painter().rect(box, corners, palette::faint(31));
  if (!address.empty())
    Image{.uri = address, .corners = corners}.paint(ui, box);
  else if (!entry.game || game)
    paint_icon(ui.painter(), box.center(), entry.is_music ? icons::LISTENING : icons::PLAYING, 28,
               shown.colours.interactive_normal);
}

context_menu::MenuItems track_items(App& app, const std::string& page) {
  if (!is_full_profile_open(app)) return {};
  return {{.label = "Play on Spotify", .action = [=](App& app) { app.ctx().open_url(page); }}};
}

void draw_more_button(App& app, Ui& ui, const ShownPerson& shown, Vec2 corner, const RecentActivity& entry) {
  const Rect box = Rect::from_size(corner, {16, 16});
  const IconLook look{.glyph = 16,
                      .tooltip = "More",
                      .fill = NO_FILL,
                      .ink = Shades{shown.colours.interactive_normal, shown.colours.header_primary}};
  if (!icon_button_at(ui, box, Id::of("recent_more", entry.id, entry.track), icons::MORE, look).clicked()) return;
  app.later([box, page = entry.track](App& app) {
    context_menu::toggle(app, {.id = "track_menu", .side = popout::Side::Right, .opener = box},
                         [=](App& app) { return track_items(app, page); });
  });
}

void draw_entry(App& app, Ui& ui, const ShownPerson& shown, const RecentActivity& entry) {
  constexpr float HEIGHT = 84, PICTURE = 60, MARGIN = 12;
  const Rect card = ui.allocate({ui.available_width(), HEIGHT}).rect;
  ui.painter().rect(card, CornerRadii::same(12), palette::faint(41));
  const Rect box = Rect::from_size(card.min + Vec2{MARGIN, MARGIN}, {PICTURE, PICTURE});
  draw_picture(app, ui, shown, box, entry);
  link(ui, box, entry, "album", entry.album);

  const bool has_artist = !entry.artist.empty();
  const Colour ink = shown.colours.text_normal;
  const Vec2 left{box.max.x + MARGIN, box.center().y};
  const Rect room{{left.x, card.min.y}, {card.max.x - 36, card.max.y}};
  if (!entry.track.empty()) draw_more_button(app, ui, shown, {card.max.x - 32, box.min.y}, entry);
  Painter text = ui.painter_at(room);
  const Rect title =
      text.text(left - Vec2{0, has_artist ? 18.f : 10.f}, LEFT_CENTER, entry.title, fonts::bold(14), ink);
  link(ui, title.intersect(room), entry, "track", entry.track, ink);
  if (has_artist) {
    const Rect artist = text.text(left - Vec2{0, 1}, LEFT_CENTER, entry.artist, fonts::plain(12), ink);
    link(ui, artist.intersect(room), entry, "artist", entry.artist_page, ink);
  }
  draw_chips(ui, shown, left + Vec2{0, has_artist ? 19.f : 11.f}, entry);
  ui.space(8);
}

}

bool draw_recent_activity(App& app, Ui& ui, const ShownPerson& shown) {
  const auto recent = app::load(app, routes::recent_activities(shown.id()));
  if (!recent || recent->entries.empty()) return false;
  section_heading(ui, shown.colours, "Recent activity");
  ui.space(8);
  for (const RecentActivity& entry : recent->entries) draw_entry(app, ui, shown, entry);
  return true;
}

}
