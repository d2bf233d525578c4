#include "ui/request_log/request_list.h"

#include <algorithm>
#include <ranges>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "text/format/number_texts.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/list_rows.h"

namespace ui::request_log {
namespace {

using discord::reqlog::Kind, discord::reqlog::LogEntry;

constexpr float ROW = 26, PADDING = 6;
constexpr float METHOD = 92, STATUS = METHOD + 62, ADDRESS = STATUS + 52, SIZE = 88;

std::string status_text(const LogEntry& entry) {
  return entry.status.value_or(0) ? std::to_string(*entry.status) : std::string(i18n::translate("no answer"));
}

Colour status_colour(const LogEntry& entry) {
  const auto& colours = palette::current();
  const int status = entry.status.value_or(0);
  if (status == 0 || status >= 400) return colours.danger_text;
  return status >= 200 && status < 300 ? colours.green_text : colours.text_normal;
}

std::string clock(std::chrono::system_clock::time_point moment) {
  const int64_t ms = std::chrono::floor<std::chrono::milliseconds>(moment.time_since_epoch()).count();
  const auto local = format::to_local(ms);
  const int64_t seconds = local ? local->time_since_epoch().count() % (24 * 60 * 60) : 0;
  return fmt::format("{:02}:{:02}:{:02}.{:03}", seconds / 3600, seconds / 60 % 60, seconds % 60, ms % 1000);
}

std::string tips(const LogEntry& entry) {
  std::string text = i18n::translate_format("Status: {status}", {{"status", status_text(entry)}});
  text += "\n" + i18n::translate_format("Took: {took}", {{"took", fmt::format("{} ms", entry.took.count())}});
  if (entry.held_back.count() > 0)
    text += "\n" + i18n::translate_format("Held back first: {held} (rate limits / history pacing)",
                                          {{"held", fmt::format("{} ms", entry.held_back.count())}});
  return text + "\n" + std::string(i18n::translate("Right-click to copy the address."));
}

bool draw_row(Ui& ui, const LogEntry& entry) {
  const auto& colours = palette::current();
  const Response row = list_row(ui, {.name = entry.address, .height = ROW});
  const Rect& rect = row.rect;
  const float y = rect.center().y, left = rect.min.x + PADDING, right = rect.max.x - PADDING;
  const auto text = [&](float x, std::string_view words, Colour colour) {
    return ui.painter().text({left + x, y}, LEFT_CENTER, words, fonts::plain(13), colour).max.x;
  };
  text(0, clock(entry.started), colours.text_muted);
  text(METHOD, entry.method, colours.text_normal);
  const float status_end = text(STATUS, status_text(entry), status_colour(entry));
  const float address = std::max(left + ADDRESS, status_end + PADDING);  // "no answer" is wider than its column
  paint_line(ui, {address, y}, entry.address, fonts::plain(13), colours.text_normal, right - 2 * SIZE - address);
  ui.painter().text({right - SIZE, y}, RIGHT_CENTER, fmt::format("{} ms", entry.took.count()), fonts::plain(13),
                    colours.text_muted);
  if (entry.size)
    ui.painter().text({right, y}, RIGHT_CENTER, format::file_size(*entry.size), fonts::plain(13), colours.text_muted);
  if (row.hovered()) row.tooltip(tips(entry));
  return row.secondary_clicked();
}

void draw_notice(Ui& ui, const char* text) {
  ui.space(12);
  ui.label(Text(i18n::translate(text)).size(14).colour(palette::current().text_muted));
}

}

bool passes(const Filter& filter, const LogEntry& entry) {
  if (filter.latest && entry.number > *filter.latest) return false;
  if (!(entry.kind == Kind::Api ? filter.api : filter.media)) return false;
  const std::string wanted = text::lower(text::trim(filter.text));
  return wanted.empty() || text::lower(entry.address).contains(wanted) || text::lower(entry.method) == wanted ||
         (entry.status && std::to_string(*entry.status) == wanted);
}

void draw_column_names(Ui& ui) {
  constexpr float HEIGHT = 22;
  const auto& colours = palette::current();
  const Rect header = ui.allocate({ui.available_width(), HEIGHT}).rect;
  const auto name = [&](float x, Align2 align, const char* text, float column) {
    paint_fitted_caption(ui, {x, header.center().y}, align, i18n::translate(text), fonts::bold(12), colours.text_muted,
                         column - PADDING);
  };
  const float left = header.min.x + PADDING, right = header.max.x - PADDING;
  name(left, LEFT_CENTER, "Time", METHOD);
  name(left + METHOD, LEFT_CENTER, "Method", STATUS - METHOD);
  name(left + STATUS, LEFT_CENTER, "Status", ADDRESS - STATUS);
  name(left + ADDRESS, LEFT_CENTER, "Request", right - 2 * SIZE - left - ADDRESS);
  name(right, RIGHT_CENTER, "Size", SIZE);
  name(right - SIZE, RIGHT_CENTER, "Took", SIZE);
  ui.painter().segment({header.min.x, header.max.y}, header.max, {1, colours.border});
}

std::optional<std::string> draw_request_list(Ui& ui, const Filter& filter, const std::deque<LogEntry>& log) {
  std::vector<const LogEntry*> shown;
  for (const LogEntry& entry : log | std::views::reverse)
    if (passes(filter, entry)) shown.push_back(&entry);
  if (shown.empty()) {
    draw_notice(ui, log.empty() ? "Nothing yet: requests show here as TalVerno sends them." : "No requests match.");
    return {};
  }
  std::optional<std::string> wanted;
  const ScrollArea area{.id = Id::of("request_log"), .min_scrolled = {ROW, ROW}, .shrink_y = false};
  area.show_rows(ui, ROW, shown.size(), [&](Ui& ui, size_t first, size_t end) {
    for (size_t i = first; i < end; ++i)
      if (draw_row(ui, *shown[i])) wanted = shown[i]->address;
  });
  return wanted;
}

}
