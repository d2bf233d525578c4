#include "ui/profile/sections/activity_card.h"

#include <algorithm>

#include <fmt/format.h>

#include "app/people/activity_sentence.h"
#include "app/people/applications.h"
#include "style/fonts.h"
#include "text/format/local_time.h"
#include "ui/connections/platforms.h"
#include "ui/profile/sections/listen_along.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

using palette::Palette;

// Whether a card shows the activity under "Playing".
bool is_game(const Activity& activity) {
  return activity.type == ActivityType::Playing || activity.type > ActivityType::Competing ||
         activity.type == ActivityType::Custom;
}

std::string picture(const Activity& activity, const std::string& key) {
  return key.empty() ? "" : activity_asset_url(activity, key);
}

// Returns the badge's place, with its ring.
Rect paint_badge(Ui& ui, const Rect& box, std::string_view address, const Palette& colours) {
  const float radius = 0.35f * box.width() * 0.5f, inward = 0.35f * box.width() * 0.3f;
  const Vec2 center = box.max - Vec2{inward, inward};
  ui.painter().circle(center, radius + 2, colours.light ? colours.bg_secondary : colours.bg_floating);
  Image{.uri = std::string(address), .corners = CornerRadii::same(radius)}.paint(
      ui, Rect::around(center, {2 * radius, 2 * radius}));
  return Rect::around(center, {2 * radius, 2 * radius}).grown(2);
}

void draw_picture(App& app, Ui& ui, const Activity& activity, float side, const Palette& colours) {
  const Response box = ui.allocate({side, side});
  const ActivityAssets assets = activity.assets.value_or(ActivityAssets{});
  std::string large = picture(activity, assets.large_image), small = picture(activity, assets.small_image);
  if (large.empty()) large = std::exchange(small, {});
  if (large.empty() && activity.application_id)
    if (const AppInfo* game = app::find_application(app, *activity.application_id)) large = application_icon_url(*game);
  if (large.empty()) {
    ui.painter().rect(box.rect, CornerRadii::same(6), palette::faint(41));
    paint_icon(ui.painter(), box.rect.center(),
               activity.type == ActivityType::Listening ? icons::LISTENING : icons::GAME, 0.4f * side,
               colours.interactive_normal);
    return;
  }
  Image{.uri = large, .corners = CornerRadii::same(6)}.paint(ui, box.rect);
  const bool is_on_badge = !small.empty() && ui.pointer_over(paint_badge(ui, box.rect, small, colours));
  tooltip(box, Caption(is_on_badge ? assets.small_text : assets.large_text));
}

std::string clock(int64_t ms) {
  const int64_t seconds = ms / 1000, hours = seconds / 3600;
  return hours > 0 ? fmt::format("{}:{:02}:{:02}", hours, seconds / 60 % 60, seconds % 60)
                   : fmt::format("{:02}:{:02}", seconds / 60, seconds % 60);
}

void draw_progress(Ui& ui, int64_t start, int64_t end, int64_t now, const Palette& colours) {
  constexpr float GAP = 8, BAR = 4;
  const int64_t total = end - start, elapsed = std::clamp<int64_t>(now - start, 0, total);
  const FontSpec font = fonts::plain(11.5f);
  ui.space(6);
  const Rect row = ui.allocate({ui.available_width(), 14}).rect;
  const float middle = row.center().y;
  const Rect from = ui.painter().text({row.min.x, middle}, LEFT_CENTER, clock(elapsed), font, colours.text_normal);
  const Rect to = ui.painter().text({row.max.x, middle}, RIGHT_CENTER, clock(total), font, colours.text_normal);
  const Rect bar{{from.max.x + GAP, middle - BAR / 2}, {to.min.x - GAP, middle + BAR / 2}};
  if (bar.width() > BAR) {
    const float done = bar.width() * float(elapsed) / float(total);
    ui.painter().rect(bar, CornerRadii::same(2), palette::faint(51));
    ui.painter().rect(Rect::from_size(bar.min, {done, BAR}), CornerRadii::same(2), colours.header_primary);
  }
  if (elapsed < total) ui.ctx().request_redraw_after(double(1000 - elapsed % 1000) / 1000);
}

std::string played_for(int64_t ms) {
  const int64_t minutes = ms / 60000;
  if (minutes < 60) return i18n::translate_format("for {minutes}m", {{"minutes", std::max<int64_t>(minutes, 1)}});
  return i18n::translate_format("for {hours}h {minutes}m", {{"hours", minutes / 60}, {"minutes", minutes % 60}});
}

void draw_line(Ui& ui, std::string text, const FontSpec& font, Colour colour) {
  Label{.text = Text(std::move(text)).font(font).colour(colour), .fit = Label::Cut}.show(ui);
}

void draw_text(Ui& ui, const Activity& activity, const Palette& colours) {
  const bool is_playing = activity.type == ActivityType::Playing;
  ui.spacing().y = 2;
  draw_line(ui, is_playing || activity.details.empty() ? activity.name : activity.details, fonts::bold(14),
            colours.header_primary);
  if (is_playing && !activity.details.empty())
    draw_line(ui, activity.details, fonts::plain(12.5f), colours.text_normal);
  if (!activity.state.empty()) {
    std::string state = activity.state;
    if (is_shared_music(activity)) std::ranges::replace(state, ';', ',');  // between the artists
    draw_line(ui, std::move(state), fonts::plain(12.5f), colours.text_normal);
  }
  if (!activity.timestamps || !activity.timestamps->start) return;
  const int64_t now = format::now_ms(), start = int64_t(*activity.timestamps->start);
  const int64_t end = int64_t(activity.timestamps->end.value_or(0));
  if (end > start)
    draw_progress(ui, start, end, now, colours);
  else if (start < now)
    draw_line(ui, played_for(now - start), fonts::plain(12.5f), colours.text_muted);
}

void draw_card(App& app, Ui& ui, const Activity& activity, const ActivityLook& look) {
  const float side = look.compact ? 56 : 80;
  ui.set_min_width(ui.available_width());
  ui.spacing() = {};
  const std::string heading =
      is_game(activity) ? std::string(i18n::translate("Playing")) : app::activity_sentence(activity);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 6;
    draw_line(ui, heading, fonts::bold(12), look.colours.header_secondary);
    if (is_shared_music(activity))
      Image{.uri = connections::platform_mark(ui.ctx(), "spotify"), .size = {14, 14}}.show(ui);
  });
  ui.space(6);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 12;
    draw_picture(app, ui, activity, side, look.colours);
    ui.column([&](Ui& ui) {
      ui.set_width(ui.available_width());
      draw_text(ui, activity, look.colours);
    });
  });
  draw_listen_along(app, ui, activity, look);
}

void draw_row(Ui& ui, const Activity& activity, const Palette& colours) {
  ui.set_min_width(ui.available_width());
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    paint_icon(ui.painter(), ui.allocate({14, 18}).rect.center(), icons::GAME, 14, colours.interactive_normal);
    draw_line(ui, app::activity_sentence(activity), fonts::plain(13), colours.text_normal);
  });
}

}

void draw_activity(App& app, Ui& ui, const Activity& activity, const ActivityLook& look) {
  const bool has_picture = activity.assets && !picture(activity, activity.assets->large_image).empty();
  const bool has_only_name = !has_picture && activity.details.empty() && activity.state.empty() && !activity.timestamps;
  Frame frame{.corners = CornerRadii::same(look.compact || has_only_name ? 8 : 12),
              .fill = palette::faint(look.compact ? 31 : 15)};
  if (has_only_name) {
    frame.inner = Margin::xy(10, 8);
    frame.show(ui, [&](Ui& ui) { draw_row(ui, activity, look.colours); });
    return;
  }
  frame.inner = Margin::same(look.compact ? 10 : 16);
  if (!look.compact) frame.line = {1, palette::current().border};
  frame.show(ui, [&](Ui& ui) { draw_card(app, ui, activity, look); });
}

}
