/*
 * Draws the strips around the table of members: title, count, search field and sort box above,
 * page size and pager below. The controls write straight into MemberSearch and load nothing
 * themselves. The header tells its caller about a submitted query or a changed order, while typing
 * only leaves a time for follow_member_search to act on. members_strip_height picks a height by
 * the width, and halves_of reads from that height whether the two halves share a line.
 */
#include <algorithm>

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "text/sentence.h"
#include "ui/guild_pages/members_page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/text_fields.h"

namespace ui::guild_pages {
namespace {

// A name's place plus one is its sort value, so the order of this list matters: "Oldest accounts"
// is 4.
constexpr const char* SORTS[] = {"Newest members", "Oldest members", "Newest accounts", "Oldest accounts"};
const Choice<size_t> PAGE_SIZES[] = {{12, "12"}, {25, "25"}, {50, "50"}, {100, "100"}};

constexpr float ONE_LINE = 60, SECOND_LINE = 40;

// The right half of a strip goes below the left one when they don't fit side by side.
std::pair<Rect, Rect> halves_of(const Rect& strip) {
  // On one line, both halves are the whole strip, and their contents keep apart by starting from
  // opposite edges. A strip 100 high gets two lines of 40 around its middle, from 10 to 50 and
  // from 50 to 90.
  if (strip.height() <= ONE_LINE) return {strip, strip};
  const float between = strip.center().y;
  return {{{strip.min.x, between - SECOND_LINE}, {strip.max.x, between}},
          {{strip.min.x, between}, {strip.max.x, between + SECOND_LINE}}};
}

void place(Ui& ui, const Rect& strip, float left, Vec2 size, Body body) {
  ui.child({.rect = Rect::anchored({left, strip.center().y}, size, LEFT_CENTER), .layout = Layout::column()}, body);
}

bool draw_members_sort(Ui& ui, uint32_t& sort) {
  std::vector<Choice<uint32_t>> sorts;
  for (const char* name : SORTS) sorts.push_back({uint32_t(sorts.size() + 1), name});
  // The caption is looked up by `sort`, which therefore has to be between 1 and 4.
  const SelectLook look{.width = 216,
                        .button_height = 32,
                        .text_size = 13,
                        .caption =
                            i18n::translate_format("Sort: {sort}", {{"sort", i18n::translate(SORTS[sort - 1])}})};
  const uint32_t before = sort;
  // Picking the order that is already set doesn't count as a change, so no search is sent for it.
  return select_box<uint32_t>(ui, Id::of("gp_members_sort"), sort, sorts, look) && sort != before;
}

// Returns its right edge.
float draw_members_per_page(Ui& ui, const Rect& strip, float left, MemberSearch& search) {
  constexpr float WIDTH = 76, BESIDE = 2;
  place(ui, strip, left + BESIDE, {WIDTH, 32}, [&](Ui& ui) {
    const size_t before = search.page_size;
    select_box<size_t>(ui, Id::of("gp_members_per_page"), search.page_size, PAGE_SIZES,
                       {.width = WIDTH, .button_height = 32, .text_size = 14});
    // The same page number would mean other members under a new size, so the list starts over.
    if (search.page_size != before) search.page = 0;
  });
  return left + WIDTH + 2 * BESIDE;
}

// The first page, the last, and five around the current one. None: pages are left out there.
std::vector<std::optional<size_t>> offered_pages(size_t current, size_t pages) {
  // Keeps the window of five inside the list: of 67 pages, current 10 gives 8 to 12, and current
  // 66 gives 62 to 66. Each maximum is taken before its subtraction, so the unsigned numbers can't
  // wrap around, even with fewer than five pages.
  const size_t from = std::min(std::max<size_t>(current, 2) - 2, std::max<size_t>(pages, 5) - 5),
               end = std::min(from + 5, pages);
  std::vector<std::optional<size_t>> offered;
  if (from > 0) offered.emplace_back(0);
  // A window that starts at 1 follows page 0 directly, so nothing is left out and no gap is
  // marked. The same goes for the far end.
  if (from > 1) offered.emplace_back();
  for (size_t page = from; page < end; ++page) offered.emplace_back(page);
  if (end + 1 < pages) offered.emplace_back();
  if (end < pages) offered.emplace_back(pages - 1);
  return offered;
}

// "Previous" or "Next", ending at `right`, which moves on.
bool draw_pager_button(Ui& ui, Vec2& right, const Caption& text, bool is_backwards, bool enabled) {
  const auto& colours = palette::current();
  // Measured in the font that the text is painted in below, with 30 more for the arrow and the
  // margins.
  const Rect rect =
      Rect::anchored(right, {caption_size(ui.painter(), text.shown(), fonts::bold(14)).x + 30, 30}, RIGHT_CENTER);
  right.x = rect.min.x - 4;
  const IconLook look{.name = text, .enabled = enabled};
  // The button gets no icon of its own: arrow and text are painted afterwards, because their
  // colour depends on its response.
  const Response button = icon_button_at(ui, rect, Id::of("gp_members_turn", is_backwards), "", look);
  const Colour ink = !enabled         ? palette::legible(colours.interactive_muted)
                     : is_lit(button) ? colours.header_primary
                                      : colours.text_normal;
  paint_icon(ui.painter(), {is_backwards ? rect.min.x + 9 : rect.max.x - 9, right.y},
             is_backwards ? icons::CHEVRON_LEFT : icons::CHEVRON_RIGHT, 9, ink);
  ui.painter().text({rect.min.x + (is_backwards ? 20 : 8), right.y}, LEFT_CENTER, text.shown(), fonts::bold(14), ink);
  return button.clicked();
}

bool draw_page_number(Ui& ui, Vec2 center, size_t page, bool is_current) {
  const auto& colours = palette::current();
  const std::string number = std::to_string(page + 1);
  const Shades fill = is_current ? Shades{colours.accent, colours.accent} : Shades{{}, colours.bg_hover};
  const Response button = icon_button_at(ui, Rect::around(center, {26, 26}), Id::of("gp_members_page", page), "",
                                         {.name = number, .fill = fill, .radius = 13});
  ui.painter().text(center, CENTER, number, fonts::bold(13.5f), is_current ? palette::WHITE : colours.text_normal);
  return button.clicked();
}

void draw_members_pager(Ui& ui, const Rect& strip, MemberSearch& search) {
  // Read once, so a click on one control doesn't change which page the rest of the row is drawn
  // for.
  const size_t current = search.page, pages = search.page_count();
  Vec2 right{strip.max.x, strip.center().y};
  if (draw_pager_button(ui, right, "Next Page", false, current + 1 < pages)) search.page = current + 1;
  constexpr float ALL_NUMBERS = 490;
  const auto offered =
      strip.width() < ALL_NUMBERS ? std::vector{std::optional(current)} : offered_pages(current, pages);
  // Runs from right to left, as only the right edge is fixed. Both end pages, both gaps and the
  // window make nine entries at most, or 9 * 34 = 306.
  for (auto page = offered.rbegin(); page != offered.rend(); ++page, right.x -= 34) {
    const Vec2 center = right - Vec2{15, 0};
    if (!*page)
      ui.painter().text(center, CENTER, "…", fonts::plain(14), palette::current().text_muted);
    else if (draw_page_number(ui, center, **page, *page == current))
      search.page = **page;
  }
  if (draw_pager_button(ui, right, "Previous", true, current > 0)) search.page = current - 1;
}

}

float members_strip_height(float width) {
  constexpr float SIDE_BY_SIDE = 760;
  return width < SIDE_BY_SIDE ? ONE_LINE + SECOND_LINE : ONE_LINE;
}

bool draw_members_header(Ui& ui, const Rect& both, MemberSearch& search) {
  const auto [heading, tools] = halves_of(both);
  const auto& colours = palette::current();
  const char* title = search.query.empty() && search.sort == 1 ? "Recent Members" : "Members";
  const float end = paint_line(ui, {heading.min.x, heading.center().y}, i18n::translate(title), fonts::bold(16),
                               colours.header_primary)
                        .max.x;
  if (search.total)
    paint_line(ui, {end + 6, heading.center().y}, std::to_string(*search.total), fonts::plain(13), colours.text_muted);

  bool anew = false;
  // The sort box takes 216 and the space beside it 8. Of 400, the field gets 176; it never goes
  // below 60 or above 260.
  const float width = std::clamp(tools.width() - 224, 60.f, 260.f);
  place(ui, tools, tools.max.x - 224 - width, {width, 34}, [&](Ui& ui) {
    const FieldAnswer field = search_field(ui, {.text = search.query,
                                                .id = Id::of("gp_members_search"),
                                                .label = in_field("Search by username or ID"),
                                                .icon = icons::SEARCH,
                                                .width = width});
    // Each change restarts the pause that has to pass before the query is sent.
    if (field.changed) search.edited_at = ui.input().time;
    anew = field.submitted;
  });
  // `|=` evaluates its right side in any case, so the sort box is drawn even in the frame where
  // the query is submitted; `||` would skip it.
  place(ui, tools, tools.max.x - 216, {216, 32}, [&](Ui& ui) { anew |= draw_members_sort(ui, search.sort); });
  return anew;
}

void draw_members_footer(Ui& ui, const Rect& both, MemberSearch& search) {
  const auto [strip, pager] = halves_of(both);
  const float middle = strip.center().y;
  const std::string total = format::thousands(search.total.value_or(0));
  float end = strip.min.x;
  // The translated sentence comes in pieces, so the size box and the total land wherever the
  // language puts them. `end` carries the right edge from one piece to the next.
  for (const auto& [text, gap] :
       i18n::pieces_of(search.total ? "Showing {size} members of {n}" : "Showing {size} members"))
    end =
        gap && text == "size"
            ? draw_members_per_page(ui, strip, end, search)
            : paint_line(ui, {end, middle}, gap ? total : text, fonts::plain(14), palette::current().text_muted).max.x;
  if (search.loading && !search.rows.empty()) toolkit::paint_spinner(ui, Rect::around({end + 17, middle}, {18, 18}));
  // Comes after the size box, which may just have put the page back to 0 and changed the number of
  // pages.
  draw_members_pager(ui, pager, search);
}

}
