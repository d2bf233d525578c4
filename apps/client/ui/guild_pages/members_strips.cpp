#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "ui/guild_pages/members_page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/text_fields.h"

namespace ui::guild_pages {
namespace {

constexpr const char* SORTS[] = {"Newest members", "Oldest members", "Newest accounts", "Oldest accounts"};
const Choice<size_t> PAGE_SIZES[] = {{12, "12"}, {25, "25"}, {50, "50"}, {100, "100"}};

void place(Ui& ui, const Rect& strip, float left, Vec2 size, Body body) {
  ui.child({.rect = Rect::anchored({left, strip.center().y}, size, LEFT_CENTER), .layout = Layout::column()}, body);
}

bool draw_members_sort(Ui& ui, uint32_t& sort) {
  std::vector<Choice<uint32_t>> sorts;
  for (const char* name : SORTS) sorts.push_back({uint32_t(sorts.size() + 1), name});
  const SelectLook look{.width = 216,
                        .button_height = 32,
                        .text_size = 13,
                        .placeholder =
                            i18n::translate_format("Sort: {sort}", {{"sort", i18n::translate(SORTS[sort - 1])}})};
  uint32_t chosen = 0;
  return select_box<uint32_t>(ui, Id::of("gp_members_sort"), chosen, sorts, look) &&
         std::exchange(sort, chosen) != chosen;
}

// The first page, the last, and five around the current one. None: pages are left out there.
std::vector<std::optional<size_t>> offered_pages(size_t current, size_t pages) {
  const size_t from = std::min(std::max<size_t>(current, 2) - 2, std::max<size_t>(pages, 5) - 5),
               end = std::min(from + 5, pages);
  std::vector<std::optional<size_t>> offered;
  if (from > 0) offered.emplace_back(0);
  if (from > 1) offered.emplace_back();
  for (size_t page = from; page < end; ++page) offered.emplace_back(page);
  if (end + 1 < pages) offered.emplace_back();
  if (end < pages) offered.emplace_back(pages - 1);
  return offered;
}

void draw_members_pager(Ui& ui, const Rect& strip, MemberSearch& search) {
  const auto& colours = palette::current();
  const size_t current = search.page, pages = search.page_count();
  float right = strip.max.x;
  const auto offer = [&](const Caption& text, float width, std::optional<size_t> page) {
    const Rect rect = Rect::anchored({right, strip.center().y}, {width, 30}, RIGHT_CENTER);
    right -= width + 4;
    ButtonLook look{.enabled = page.has_value()};
    if (page != current) {
      look.fill = Shades{{}, colours.bg_hover};
      look.ink = page ? colours.text_normal : colours.interactive_muted;
    }
    if (button_at(ui, rect, Id::of("gp_members_page", uint64_t(strip.max.x - right)), text, look).clicked())
      search.page = *page;
  };
  const auto turn = [&](const Caption& text, bool possible, size_t page) {
    offer(text, caption_size(ui.painter(), text.shown(), fonts::bold(14)).x + 24,
          possible ? std::optional(page) : std::nullopt);
  };
  turn("Next", current + 1 < pages, current + 1);
  const auto offered = offered_pages(current, pages);
  for (auto page = offered.rbegin(); page != offered.rend(); ++page)
    offer(*page ? std::to_string(**page + 1) : "…", 30, *page);
  turn("Previous", current > 0, current - 1);
}

}

bool draw_members_header(Ui& ui, const Rect& strip, MemberSearch& search) {
  const auto& colours = palette::current();
  const char* title = search.query.empty() && search.sort == 1 ? "Recent Members" : "Members";
  const float end =
      paint_line(ui, {strip.min.x, strip.center().y}, i18n::translate(title), fonts::bold(16), colours.header_primary)
          .max.x;
  if (search.total)
    paint_line(ui, {end + 6, strip.center().y}, std::to_string(*search.total), fonts::plain(13), colours.text_muted);

  bool anew = false;
  const float width = std::clamp(strip.max.x - 224 - end - 60, 100.f, 260.f);
  place(ui, strip, strip.max.x - 224 - width, {width, 34}, [&](Ui& ui) {
    const FieldAnswer field = text_field(
        ui,
        {.text = search.query, .id = Id::of("gp_members_search"), .hint = "Search by username or ID", .width = width});
    if (field.changed) search.edited_at = ui.input().time;
    anew = field.submitted;
  });
  place(ui, strip, strip.max.x - 216, {216, 32}, [&](Ui& ui) { anew |= draw_members_sort(ui, search.sort); });
  return anew;
}

void draw_members_footer(Ui& ui, const Rect& strip, MemberSearch& search) {
  const Colour colour = palette::current().text_muted;
  const float middle = strip.center().y;
  const float left =
      paint_line(ui, {strip.min.x, middle}, i18n::translate("Showing"), fonts::plain(14), colour).max.x + 6;
  place(ui, strip, left, {76, 32}, [&](Ui& ui) {
    const size_t before = search.page_size;
    select_box<size_t>(ui, Id::of("gp_members_per_page"), search.page_size, PAGE_SIZES,
                       {.width = 76, .button_height = 32, .text_size = 14});
    if (search.page_size != before) search.page = 0;
  });
  const std::string of_all = search.total
                                 ? i18n::translate_format("members of {n}", {{"n", format::thousands(*search.total)}})
                                 : std::string(i18n::translate("members"));
  paint_line(ui, {left + 82, middle}, of_all, fonts::plain(14), colour);
  draw_members_pager(ui, strip, search);
}

}
