#include "ui/settings_frame/paged_list.h"

#include <algorithm>

#include "base/text/characters.h"
#include "ui/widgets/label.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings_frame {
namespace {

std::vector<size_t> find_rows(std::string_view search, size_t count,
                              FunctionRef<bool(const text::SearchText&, size_t)> matches) {
  const text::SearchText query(text::trim(search));
  std::vector<size_t> rows;
  for (size_t item = 0; item < count; ++item)
    if (matches(query, item)) rows.push_back(item);
  return rows;
}

}

bool visible_rows(Ui& ui, size_t count, float row_height, FunctionRef<void(Ui&, size_t)> draw_row) {
  const Rect whole = ui.allocate({ui.available_width(), float(count) * row_height}).rect;
  const auto row_at = [&](float y) { return size_t(std::clamp((y - whole.min.y) / row_height, 0.f, float(count))); };
  // One more row at either end is drawn, so that Tab finds the row beyond the edge.
  const size_t first = row_at(ui.clip_rect().min.y - row_height), end = row_at(ui.clip_rect().max.y + 2 * row_height);
  for (size_t row = first; row < end; ++row) {
    const Rect rect =
        Rect::from_size({whole.min.x, whole.min.y + float(row) * row_height}, {whole.width(), row_height});
    ui.child({.rect = rect, .id = ui.id().with(row)}, [&](Ui& ui) { draw_row(ui, row); });
  }
  return end == count;
}

bool ListPaging::draw(Ui& ui, const ListTexts& texts, size_t count, bool is_complete, float row_height,
                      FunctionRef<bool(const text::SearchText&, size_t)> matches,
                      FunctionRef<void(Ui&, size_t)> draw_item) {
  search_field(ui, {.text = search_, .id = ui.id().with("search"), .label = in_field(texts.search_hint), .limit = 100});
  ui.space(16);
  const std::vector<size_t> found = find_rows(search_, count, matches);
  if (count || is_complete) field_label(ui, i18n::translate_format(texts.count, {{"n", std::to_string(count)}}));

  const bool end_shows =
      visible_rows(ui, found.size(), row_height, [&](Ui& ui, size_t row) { draw_item(ui, found[row]); });
  if (!is_complete) return end_shows;
  if (count == 0)
    empty_notice(ui, texts.empty_title, texts.empty_text);
  else if (found.empty())
    no_match(ui, texts.no_match);
  return false;
}

}
