/*
 * Draws a scrolling grid of cells in sections that fold, beside a rail with an icon for each
 * section. The two halves meet in one GridMemory, kept between frames under the grid's id: a click
 * in the rail leaves a jump there, which the grid turns into its scroll offset, and the grid
 * leaves the section at the top of its view, which the rail highlights. In each frame the places
 * of all sections are computed first, so that only cells near the view need drawing. The arrow
 * keys come last, because they start from the focused cell that the drawing has found.
 */
#include "ui/expression/sections.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>
#include <vector>

#include "media/image_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::expression {
namespace {

constexpr float RAIL = 48, RAIL_ROW = 40;
constexpr float HEADER = 33, BELOW_SECTION = 6, SMALLEST_CELL = 8;

// The place counts from the start of its section, unlike GridCell::entry, which runs through all
// of them: in a section that begins at 10, entry 13 has place 3.
struct Spot {
  size_t section = 0, place = 0;
};

struct GridMemory {
  std::set<uint64_t> folded;       // keys of sections
  size_t top = 0;                  // the section at the top of the view
  std::optional<size_t> followed;  // where the rail scrolled to
  std::optional<size_t> jump;
  // As found in the last frame, since the area to draw must be known before this frame's cells
  // are.
  std::optional<Spot> focused;
};

// Among the cells that were drawn.
struct Cells {
  std::optional<Spot> first, focused;
};

// Measured from the top of the scrolled content, not from the screen. There is one top for each
// section, folded or not, so both lists share their indices.
struct Placing {
  std::vector<float> tops;  // of each section
  float cell = 0, height = 0;
};

Placing place(const SectionGrid& grid, const std::set<uint64_t>& folded, float width) {
  // Whole units only: a width of 330 in 4 columns gives cells of 82. The lower bound keeps the
  // size above zero in a very narrow window, as draw_cells divides by it. The column count must
  // not be zero.
  Placing placing{.cell = std::max(SMALLEST_CELL, std::floor(width / float(grid.columns)))};
  for (const Section& section : grid.sections) {
    placing.tops.push_back(placing.height);
    // Rounds up, so 9 entries in 4 columns take (9 + 3) / 4 = 3 rows, and an empty section takes
    // none but keeps its header.
    const size_t rows = (section.end - section.begin + grid.columns - 1) / grid.columns;
    placing.height += HEADER + (folded.contains(section.key) ? 0 : float(rows) * placing.cell) + BELOW_SECTION;
  }
  return placing;
}

void paint_lock(Painter& painter, Vec2 at) {
  painter.circle(at, 9, palette::black(255));
  paint_icon(painter, at, icons::LOCK, 10, palette::current().interactive_normal);
}

bool draw_rail_row(Ui& ui, const Section& section, const Rect& row, Id id, bool is_active) {
  constexpr float LIT = 36, PICTURE = 28, GLYPH = 22;
  const auto& colours = palette::current();
  const Response response = ui.interact(row, id, Sense::clicks());
  const bool lit = is_active || is_lit(response);
  if (lit)
    ui.painter().rect(Rect::around(row.center(), {LIT, LIT}), CornerRadii::same(8),
                      is_active ? colours.bg_selected : colours.bg_hover);
  const bool is_server = section.icon.kind == SectionIcon::Rounded || section.icon.kind == SectionIcon::Initials;
  const float side = is_server ? PICTURE : GLYPH;
  paint_section_icon(ui, Rect::around(row.center(), {side, side}), section.icon, colours.header_primary,
                     lit ? colours.interactive_hover : colours.interactive_normal);
  // The lock sits on the lower right corner of the icon: for a side of 28 its centre is 10 right
  // of and 10 below the middle.
  if (section.locked) paint_lock(ui.painter(), row.center() + Vec2{side / 2 - 4, side / 2 - 4});
  tooltip(response.hand().describe(WidgetNode::Button, section.name), std::string_view(section.name));
  return response.clicked();
}

void draw_rail(Ui& ui, const Rect& rect, const SectionGrid& grid, GridMemory& memory) {
  const Id id = grid.id.with("rail");
  ui.painter().rect(rect, {}, recessed_fill());
  ui.child({.rect = rect, .id = id}, [&](Ui& ui) {
    ui.spacing() = {};
    const ScrollArea area{
        .id = id.with("scroll"), .max_size = rect.size(), .shrink_y = false, .bars = ScrollArea::Hidden};
    area.show_viewport(ui, [&](Ui& ui, Rect visible) {
      const size_t count = grid.sections.size();
      // Claims the height of all rows, though few may be drawn, so that the scroll range is right.
      const Vec2 origin = ui.allocate({rect.width(), float(count) * RAIL_ROW}).rect.min;
      const auto row_at = [&](size_t row) {
        return Rect::from_size(origin + Vec2{0, float(row) * RAIL_ROW}, {rect.width(), RAIL_ROW});
      };
      // Rows that are partly in view count too: a view from 50 to 170 draws rows 1 to 4.
      const auto end = std::min(count, size_t(std::ceil(visible.max.y / RAIL_ROW)));
      for (auto row = size_t(std::max(0.f, visible.min.y) / RAIL_ROW); row < end; ++row)
        if (draw_rail_row(ui, grid.sections[row], row_at(row), id.with(grid.sections[row].key), row == memory.top))
          memory.jump = row;
      // Scrolls only when another section has come to the top since the last time. Doing so in
      // every frame would undo the user's own scrolling of the rail.
      if (std::exchange(memory.followed, memory.top) != memory.top) ui.scroll_to(row_at(memory.top));
    });
  });
}

// The next section that shows cells, in either direction.
std::optional<size_t> open_section(const SectionGrid& grid, const std::set<uint64_t>& folded, size_t from, int step) {
  // A step of -1 becomes the largest size_t, and adding it wraps around to one less. Going back
  // from section 0 therefore gives a huge index, which fails the bound and ends the loop.
  for (size_t i = from + size_t(step); i < grid.sections.size(); i += size_t(step))
    if (!folded.contains(grid.sections[i].key) && grid.sections[i].end > grid.sections[i].begin) return i;
  return {};
}

// The cell to which an arrow key leads; at the ends of the grid the same one.
Spot beside(const SectionGrid& grid, const std::set<uint64_t>& folded, Spot from, Key arrow) {
  const auto size = [&](size_t section) { return grid.sections[section].end - grid.sections[section].begin; };
  const size_t columns = grid.columns, column = from.place % columns;
  const bool forward = arrow == Key::ArrowRight || arrow == Key::ArrowDown;
  const bool by_row = arrow == Key::ArrowUp || arrow == Key::ArrowDown;
  // The section must have at least one entry, or this wraps around. That holds for a spot taken
  // from a drawn cell.
  const size_t step = by_row ? columns : 1, last = size(from.section) - 1;
  if (!forward && from.place >= step) return {from.section, from.place - step};
  if (forward && from.place + step <= last) return {from.section, from.place + step};
  // Down towards a shorter last row leads to its last cell: with 4 columns and 6 entries, place 3
  // would go to 7, which does not exist, so it goes to 5.
  if (forward && by_row && from.place / columns < last / columns) return {from.section, last};
  const auto next = open_section(grid, folded, from.section, forward ? 1 : -1);
  if (!next) return from;
  const size_t end = size(*next) - 1;
  if (forward) return {*next, by_row ? std::min(column, end) : 0};
  // Up enters the last row of the section above in the same column, or at its last cell if the row
  // is shorter. With 4 columns and 6 entries, column 0 leads to place 4 and column 3 to place 5.
  // Left goes to the last cell.
  return {*next, by_row ? std::min(end / columns * columns + column, end) : end};
}

// Built from the section's key and the place within it, so a cell keeps its id when sections
// before it grow or shrink. Drawing and moving the focus must both take the id from here, or the
// focus would land on nothing.
Id cell_id(const SectionGrid& grid, Spot spot) {
  return grid.id.with(grid.sections[spot.section].key, spot.place);
}

// The arrow keys lead from cell to cell, and Down leads from the search field to the first one.
void follow_arrows(Ui& ui, const SectionGrid& grid, const std::set<uint64_t>& folded, const Cells& cells) {
  // Typing in a field of another layer does not count, so its Down key is left alone.
  const bool is_searching = is_typing(ui.ctx()) && focused_layer(ui.ctx()) == ui.layer();
  if (is_searching && cells.first && ui.input().consume(Key::ArrowDown))
    return move_focus(ui.ctx(), cell_id(grid, *cells.first));
  if (!cells.focused) return;
  // One step a frame at most: the first arrow found is consumed and ends the function.
  for (const Key arrow : {Key::ArrowLeft, Key::ArrowRight, Key::ArrowUp, Key::ArrowDown})
    if (ui.input().consume(arrow))
      return move_focus(ui.ctx(), cell_id(grid, beside(grid, folded, *cells.focused, arrow)));
}

// A click changes the folded set at once, but the chevron and the description still show the state
// from before it; the next frame shows the new one.
void draw_header(Ui& ui, const Section& section, const Rect& rect, Id id, std::set<uint64_t>& folded) {
  const auto& colours = palette::current();
  const Response header = ui.interact(rect, id, Sense::clicks());
  const Colour colour = is_lit(header) ? colours.interactive_hover : colours.header_secondary;
  paint_section_icon(ui, Rect::from_size(rect.min + Vec2{8, 8}, {16, 16}), section.icon, colours.header_primary,
                     colour);
  const Vec2 name_at = rect.min + Vec2{28, 16};
  const Rect name = paint_line(ui, name_at, section.name, fonts::bold(14), colour, rect.max.x - 18 - name_at.x);
  const bool is_folded = folded.contains(section.key);
  // The chevron follows the name at a distance of 10, but stays 10 inside the header's right edge
  // when a long name fills its room.
  paint_icon(ui.painter(), {std::min(name.max.x + 10, rect.max.x - 10), rect.min.y + 17},
             is_folded ? icons::CHEVRON_RIGHT : icons::CHEVRON_DOWN, 9, colour);
  header.hand().describe(WidgetNode::Button, section.name, is_folded ? "folded" : "open");
  if (!header.clicked()) return;
  if (is_folded)
    folded.erase(section.key);
  else
    folded.insert(section.key);
}

// Lives for a single frame and keeps references to the grid, the memory and the cell function, so
// it must not outlast the call that made it. Positions are computed once in the constructor and
// stay fixed while drawing, even if a header is clicked meanwhile.
class Grid {
 public:
  Grid(const SectionGrid& grid, GridMemory& memory, float width, FunctionRef<void(Ui&, const GridCell&)> draw_cell)
      : grid_(grid), memory_(memory), placing_(place(grid, memory.folded, width)), draw_cell_(draw_cell) {}

  void draw(Ui& ui, const Rect& rect) {
    std::optional<Vec2> offset;
    // Taking the jump out of the memory forces the offset for one frame only; otherwise the user
    // could not scroll away again. A section number past the end, as after the list has shrunk, is
    // dropped.
    if (const auto jump = std::exchange(memory_.jump, {}); jump && *jump < placing_.tops.size())
      offset = Vec2{0, placing_.tops[*jump]};
    ui.child({.rect = rect, .id = id_}, [&](Ui& ui) {
      ui.spacing() = {};
      const ScrollArea area{.id = id_.with("scroll"),
                            .max_size = rect.size(),
                            .shrink_y = false,
                            .offset = offset,
                            .content = Vec2{rect.width(), placing_.height}};
      area.show_viewport(ui, [&](Ui& ui, Rect visible) {
        const Vec2 origin = ui.allocate({rect.width(), placing_.height}).rect.min;
        cells_ = {};
        draw_sections(ui, origin, visible);
        // Becomes empty as soon as no drawn cell has the focus, and with it the widening of the
        // drawn area ends.
        memory_.focused = cells_.focused;
        follow_arrows(ui, grid_, memory_.folded, cells_);
      });
    });
  }

 private:
  // The area to draw, with the rows around the focused cell: a held arrow key is quicker than the scrolling, and may
  // lead to the next row.
  Rect with_focused_row(Rect visible) const {
    const auto& focused = memory_.focused;
    // The sections may have become fewer since the spot was stored.
    if (!focused || focused->section >= grid_.sections.size()) return visible;
    const float row = placing_.tops[focused->section] + HEADER + float(focused->place / grid_.columns) * placing_.cell;
    // The neighbouring row can lie across a section border, so a header and the gap below a
    // section are added to its height: with cells of 80, that is 119 on either side.
    const float beyond = placing_.cell + HEADER + BELOW_SECTION;
    visible.min.y = std::min(visible.min.y, row - beyond);
    visible.max.y = std::max(visible.max.y, row + placing_.cell + beyond);
    return visible;
  }

  void draw_sections(Ui& ui, Vec2 origin, const Rect& visible) {
    const Rect drawn = with_focused_row(visible);
    const Vec2 header{float(grid_.columns) * placing_.cell, HEADER};
    for (size_t i = 0; i < grid_.sections.size(); ++i) {
      const float top = placing_.tops[i];
      const float bottom = i + 1 < placing_.tops.size() ? placing_.tops[i + 1] : placing_.height;
      // Stands before the skipping below, so sections above the view count as well, and the last
      // one that starts at or above the view's top wins. It uses the true view, not the widened
      // area. The tolerance of 1 lets a section just jumped to count as the top one despite
      // rounding.
      if (top <= visible.min.y + 1) memory_.top = i;
      if (bottom < drawn.min.y || top > drawn.max.y) continue;
      const Section& section = grid_.sections[i];
      // Read before draw_header, which may toggle it: the cells must match the positions computed
      // from the old state, or they would overlap the next section.
      const bool is_folded = memory_.folded.contains(section.key);
      draw_header(ui, section, Rect::from_size(origin + Vec2{0, top}, header), id_.with(section.key), memory_.folded);
      if (!is_folded) draw_cells(ui, i, origin, drawn);
    }
  }

  void draw_cells(Ui& ui, size_t number, Vec2 origin, const Rect& drawn) {
    const Section& section = grid_.sections[number];
    const Group list(ui, WidgetNode::Group, section.name, grid_.id.with("cells", section.key));
    const float cell = placing_.cell, top = placing_.tops[number] + HEADER;
    // A height above the section's first row gives row 0, since a negative number must not be
    // turned into size_t.
    const auto row_at = [&](float y) { return size_t(std::max(0.f, (y - top) / cell)); };
    const size_t first = section.begin + row_at(drawn.min.y) * grid_.columns;
    // Includes the row that the lower edge cuts. With 4 columns, cells of 80, the first row at 100
    // and an area from 300 to 500, rows 2 to 5 are drawn, which are places 8 to 23. If only the
    // gap below the cells is in the area, the start may lie past the end and the loop does
    // nothing.
    const size_t end = std::min(section.end, section.begin + (row_at(drawn.max.y) + 1) * grid_.columns);
    for (size_t entry = first; entry < end; ++entry) {
      const size_t place = entry - section.begin;
      const Vec2 at{float(place % grid_.columns) * cell, top + float(place / grid_.columns) * cell};
      const Spot spot{number, place};
      const Id id = cell_id(grid_, spot);
      // The first one drawn, not the first of the grid, so after scrolling Down leads from the
      // search field to a cell near the view.
      if (!cells_.first) cells_.first = spot;
      if (ui.ctx().has_focus(id)) cells_.focused = spot;
      draw_cell_(ui, {entry, section, Rect::from_size(origin + at, {cell, cell}), id});
    }
  }

  const SectionGrid& grid_;
  // Needs grid_, which must stay declared before it, as members are initialised in the order of
  // their declaration.
  const Id id_ = grid_.id.with("grid");
  GridMemory& memory_;
  const Placing placing_;
  const FunctionRef<void(Ui&, const GridCell&)> draw_cell_;
  Cells cells_;
};

// Shared by the drawing and by grid_width, so a caller that derives its columns from the width
// gets the one really used.
Rect grid_rect(const Rect& body) {
  return {{body.min.x + RAIL + 8, body.min.y + 4}, {body.max.x - 8, body.max.y}};
}

}

SectionIcon icon_of(const Guild& guild) {
  if (guild.icon.empty()) return {SectionIcon::Initials, initials(guild.name)};
  return {SectionIcon::Rounded, media::guild_icon_url(guild, 64)};
}

// Corners, glyphs and letters scale with the rectangle, letters down to a size of 7. The first
// colour is used for initials only, the second for the clock and the star only; pictures use
// neither.
void paint_section_icon(Ui& ui, const Rect& rect, const SectionIcon& icon, Colour letters, Colour glyph) {
  const auto corners = CornerRadii::same(0.3f * rect.width());
  switch (icon.kind) {
  case SectionIcon::Recent:
  case SectionIcon::Star:
    return paint_icon(ui.painter(), rect.center(), icon.kind == SectionIcon::Recent ? icons::CLOCK : icons::STAR,
                      0.72f * rect.height(), glyph);
  case SectionIcon::Rounded:
  case SectionIcon::Square: {
    const Image image{.uri = icon.text,
                      .size = rect.size(),
                      .fit = Image::Inside,
                      .corners = icon.kind == SectionIcon::Rounded ? corners : CornerRadii{}};
    image.paint(ui, rect);
    return;
  }
  case SectionIcon::Initials:
    ui.painter().rect(rect, corners, palette::faint(41));
    ui.painter().text(rect.center(), CENTER, icon.text, fonts::bold(std::max(0.34f * rect.height(), 7.f)), letters);
  }
}

void draw_sections(Ui& ui, const Rect& body, const SectionGrid& grid,
                   FunctionRef<void(Ui&, const GridCell&)> draw_cell) {
  auto& memory = ui.data().get_or_insert<GridMemory>(grid.id);
  // The sections may have become fewer since the last frame. Without any, the subtraction wraps
  // around to the largest number and the top stays as it was.
  memory.top = std::min(memory.top, grid.sections.size() - 1);
  // Drawn before the grid, so that a click here scrolls the grid in the same frame. The highlight
  // shows the top section of the frame before.
  draw_rail(ui, {{body.min.x + 1, body.min.y + 0.5f}, {body.min.x + RAIL, body.max.y}}, grid, memory);
  const Rect rect = grid_rect(body);
  Grid(grid, memory, rect.width(), draw_cell).draw(ui, rect);
}

float grid_width(const Rect& body) {
  return grid_rect(body).width();
}

// The grid must carry the same id as the one that is drawn, since the jump waits in the memory
// under that id. Only the id is used, so the number is checked later, when the grid takes it.
void scroll_to_section(Context& ctx, const SectionGrid& grid, size_t section) {
  ctx.data().get_or_insert<GridMemory>(grid.id).jump = section;
  ctx.request_redraw();
}

Frame picker_frame() {
  Frame frame = frames::popout();
  if (!palette::current().light) frame.fill = palette::current().bg_secondary;
  return frame;
}

Colour recessed_fill() {
  const auto& colours = palette::current();
  if (colours.light) return colours.bg_secondary;  // this already stands out from the white around it
  const auto part = [](uint8_t value, float more = 0) { return uint8_t(std::lround(float(value) * 0.7f + more)); };
  const Colour& fill = colours.bg_secondary;
  // Darkens each colour to 70 percent, so 100 becomes 70. The opacity gets 76.5 on top, which
  // keeps an opaque ground opaque: 255 * 0.7 + 76.5 = 255. The sum cannot exceed that, so the
  // narrowing to 8 bits loses nothing.
  return {part(fill.r), part(fill.g), part(fill.b), part(fill.a, 76.5f)};
}

}
