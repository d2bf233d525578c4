#include "ui/server_events/event_card.h"

#include <algorithm>
#include <utility>

#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "discord/addresses.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/remote_image.h"

namespace ui::server_events {
namespace {

constexpr float ROW_HEIGHT = 20;
constexpr size_t LONGEST_DESCRIPTION = 320;

std::string location_of(const store::Store& store, const ScheduledEvent& event) {
  if (!is_in_channel(event.place)) return event.location;
  if (const Channel* channel = event.channel_id ? store::channel(store, *event.channel_id) : nullptr)
    return std::string(store::channel_display_name(store, *channel));
  return std::string(i18n::translate(event.place == EventPlace::Stage ? "Stage channel" : "Voice channel"));
}

bool event_happening_now(const ScheduledEvent& event, int64_t now_ms) {
  if (event.status == EventStatus::Active) return true;
  const auto start = format::unix_ms_of(event.start_time), end = format::unix_ms_of(event.end_time);
  return start && *start <= now_ms && (!end || now_ms < *end);
}

void draw_cover(Ui& ui, const std::string& address) {
  const Rect cover = ui.allocate({ui.available_width(), 140}).rect;
  if (ui.is_visible(cover) && !paint_image_fit(ui, cover, address, CornerRadii::same(6)))
    ui.painter().rect(cover, CornerRadii::same(6), palette::faint(20));
  ui.space(12);
}

void draw_status(Ui& ui, const EventRow& event) {
  const Colour muted = palette::current().text_muted;
  const FontSpec font = fonts::bold(13);
  const Rect row = ui.allocate({ui.available_width(), ROW_HEIGHT}).rect;
  const Vec2 left{row.min.x, row.center().y};
  Painter& painter = ui.painter();
  if (event.is_happening) {
    painter.circle(left + Vec2{5, 0}, 4, palette::GREEN);
    painter.text(left + Vec2{16, 0}, LEFT_CENTER, i18n::translate("Happening now"), font,
                 palette::legible(palette::GREEN));
  } else {
    paint_icon(painter, left + Vec2{7, 0}, icons::CALENDAR, 13, muted);
    if (event.start_ms) painter.text(left + Vec2{20, 0}, LEFT_CENTER, format::event_time(*event.start_ms), font, muted);
  }
  if (!event.user_count) return;
  const Rect count = painter.text({row.max.x, left.y}, RIGHT_CENTER, std::to_string(*event.user_count), font, muted);
  paint_icon(painter, {count.min.x - 10, left.y}, icons::PEOPLE, 13, muted);
}

void draw_location(Ui& ui, const EventRow& event) {
  constexpr float TEXT_AT = 22;
  const palette::Palette& colours = palette::current();
  ui.space(12);
  ui.painter().rect(ui.allocate({ui.available_width(), 1}).rect, {}, colours.border);
  ui.space(10);
  const Rect row = ui.allocate({ui.available_width(), ROW_HEIGHT}).rect;
  const Vec2 left{row.min.x, row.center().y};
  paint_icon(ui.painter(), left + Vec2{8, 0}, event.icon, 14, colours.interactive_normal);
  paint_line(ui, left + Vec2{TEXT_AT, 0}, app::shown_text(event.location), fonts::plain(14), colours.interactive_normal,
             row.width() - TEXT_AT);
}

}

const char* place_icon(EventPlace place) {
  if (!is_in_channel(place)) return icons::PLACE;
  return place == EventPlace::Stage ? icons::MICROPHONE : icons::SOUND_ON;
}

EventRow event_row(const store::Store& store, const ScheduledEvent& event) {
  const bool has_image = event.id && !event.image.empty();
  return {.name = event.name,
          .description = text::shortened(event.description, LONGEST_DESCRIPTION),
          .location = location_of(store, event),
          .image = has_image ? fmt::format("{}/guild-events/{}/{}.png?size=512", discord::addresses::MEDIA,
                                           event.id->value, event.image)
                             : "",
          .icon = place_icon(event.place),
          .start_ms = format::unix_ms_of(event.start_time),
          .user_count = event.user_count};
}

std::vector<EventRow> collect_server_events(const store::Store& store, const UpcomingEvents& upcoming, int64_t now_ms) {
  std::vector<EventRow> rows;
  for (const ScheduledEvent& event : upcoming.events)
    rows.emplace_back(event_row(store, event)).is_happening = event_happening_now(event, now_ms);
  std::ranges::stable_sort(rows, {}, [](const EventRow& row) { return std::pair(!row.is_happening, row.start_ms); });
  return rows;
}

void draw_event_card(App& app, Ui& ui, Snowflake guild, const EventRow& event) {
  const palette::Palette& colours = palette::current();
  const Frame card{.inner = Margin::same(16),
                   .corners = CornerRadii::same(10),
                   .fill = colours.bg_secondary,
                   .line = {1, colours.border}};
  card.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    if (!event.image.empty()) draw_cover(ui, event.image);
    draw_status(ui, event);
    ui.space(8);
    label(ui, app::shown_text(event.name), fonts::bold(18), colours.header_primary);
    if (!text::trim(event.description).empty()) {
      ui.space(6);
      rich_text::draw_markdown(app, ui, {.guild_id = guild}, event.description,
                               {.size = 14, .colour = colours.text_normal, .line_height = 18});
    }
    if (!event.location.empty()) draw_location(ui, event);
  });
}

}
