#include "ui/sidebar/channel_rows.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "local/prefs/applied.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/sidebar/plugin_marks.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/spoken_marks.h"

namespace ui::sidebar {
namespace {

constexpr float NAME_LEFT = 44, ICON_CENTRE = 26, SIDE = 8, PILL_ROOM = 30, END_ROOM = 4, FROM_END = 24;

Colour name_colour(const Response& row, const RowState& state) {
  const auto& colours = palette::current();
  if (state.selected) return colours.interactive_active;
  if (state.muted) return palette::legible(colours.interactive_muted);
  if (state.unread) return colours.header_primary;
  return is_lit(row) ? colours.interactive_hover : colours.text_faint;
}

void paint_background(Painter& painter, const Response& row, const RowState& state, float left) {
  const auto& colours = palette::current();
  if (!state.selected && !is_lit(row)) return;
  const Rect inside{{row.rect.min.x + left, row.rect.min.y + 1}, {row.rect.max.x - SIDE, row.rect.max.y - 1}};
  painter.rect(inside, CornerRadii::same(8), state.selected ? colours.bg_selected : colours.bg_hover);
}

// Returns where the name ends.
float paint_name(Ui& ui, const Response& row, const RowState& state, float end_room) {
  const FontSpec font = state.unread && !state.muted ? fonts::bold(16) : fonts::medium(16);
  const float left = row.rect.min.x + NAME_LEFT, right = row.rect.max.x - SIDE - end_room;
  return paint_line(ui, {left, row.rect.center().y}, state.name, font, name_colour(row, state), right - left).max.x;
}

void paint_marks(Painter& painter, const Rect& row, const RowState& state) {
  const float middle = row.center().y;
  if (state.unread && !state.selected && !state.muted)
    painter.rect(Rect::around({row.min.x, middle}, {8, 8}), CornerRadii::same(4), palette::current().header_primary);
  if (state.buttons == 0) paint_mention_pill(painter, {row.max.x - FROM_END, middle}, state.mentions);
}

struct LimitPill {
  std::string people, most;
  float people_width, most_width;

  LimitPill(const Painter& painter, const UserLimit& limit)
      : people(fmt::format("{:02}", limit.people)),
        most(fmt::format("{:02}", limit.most)),
        people_width(std::max(caption_size(painter, people, fonts::medium(12)).x + 8, 28.f)),
        most_width(std::max(caption_size(painter, most, fonts::medium(12)).x + 6, 20.f)) {}

  float width() const { return people_width + most_width + 2; }
  void paint(Painter&, float right, float middle) const;
};

// "03 10", its halves parted by a slant.
void LimitPill::paint(Painter& painter, float right, float middle) const {
  const auto& colours = palette::current();
  const Colour text = colours.light ? colours.text_muted : Colour{181, 186, 193, 255};
  const Colour limit = colours.bg_selected;
  const float left = right - width(), parting = left + 1 + people_width;
  const Rect pill{{left, middle - 10}, {right, middle + 10}};
  painter.rect(pill, CornerRadii::same(10), colours.bg_secondary_alt);
  painter.rect({{parting, middle - 9}, {right - 1, middle + 9}}, {.ne = 9, .se = 9}, limit);
  painter.polygon({{parting, middle - 9}, {parting, middle + 9}, {parting - 6, middle + 9}}, limit);
  painter.rect(pill.grown(-0.5f), CornerRadii::same(10), {}, {1, limit});
  painter.text({left + 1 + people_width / 2, middle}, CENTER, people, fonts::medium(12), text);
  painter.text({left + people_width + 3 + (most_width - 6) / 2, middle}, CENTER, most, fonts::medium(12), text);
}

// The line from the channel above to this thread and, unless it is the last, on to the next. Its colour is translucent,
// so no piece may overlap another.
void paint_branch(Painter& painter, const Rect& row, bool is_last) {
  constexpr float BEND = 6, STEPS = 6;
  const Colour colour = palette::current().interactive_muted;
  const float x = std::round(row.min.x + ICON_CENTRE), middle = std::round(row.center().y);
  const Rect stem{{x - 1, row.min.y}, {x + 1, is_last ? middle - BEND : row.max.y}};
  painter.rect(stem, {}, colour);
  std::vector<Vec2> way{{x, middle - BEND - 1}};
  for (float step = 0; step <= STEPS; ++step) {
    const float down = step / STEPS, up = 1 - down;
    way.push_back({x + BEND * down * down, middle - BEND * up * up});
  }
  way.push_back({x + 8, middle});
  const Vec2 beside_stem = is_last ? Vec2{row.min.x, stem.max.y} : Vec2{stem.max.x, row.min.y};
  painter.with_clip(painter.clip().intersect({beside_stem, row.max})).polyline(std::move(way), {2, colour});
}

Response place_row(Ui& ui, const Rect& rect, Id id, const RowState& state) {
  const Response row = ui.interact(rect, id, state.draggable ? Sense::click_and_drag() : Sense::clicks());
  const std::string marks = spoken_marks(state.unread && !state.muted, state.mentions);
  const std::string_view between = state.kind.empty() || marks.empty() ? "" : ", ";
  row.describe(WidgetNode::Button, state.name, fmt::format("{}{}{}", state.kind, between, marks));
  return row;
}

}

float channel_row_height() {
  constexpr float HEIGHTS[] = {28, 34, 40};
  return HEIGHTS[size_t(prefs::applied().appearance.ui_density)];
}

Id channel_row_id(Snowflake channel) {
  return Id::of("channel", channel);
}

Response channel_row(Ui& ui, const Rect& rect, Id id, const RowState& state, const char* icon, const UserLimit& limit,
                     const PluginMarks* marks) {
  const Response row = place_row(ui, rect, id, state);
  Painter& painter = ui.painter();
  paint_background(painter, row, state, SIDE);
  paint_icon(painter, {rect.min.x + ICON_CENTRE, rect.center().y}, icon, 20, name_colour(row, state));

  float end_room = state.mentions > 0 || state.buttons > 0 ? PILL_ROOM : END_ROOM;
  if (state.buttons > 1) end_room += ROW_BUTTON_STEP;
  if (limit.most > 0 && state.buttons == 0 && !state.selected && state.mentions == 0) {
    const LimitPill pill(painter, limit);
    pill.paint(painter, rect.max.x - SIDE, rect.center().y);
    end_room = pill.width() + 12;
  }
  const float name_end = paint_name(ui, row, state, end_room + (marks ? marks->width() : 0));
  if (marks) paint_plugin_marks(ui, id, {name_end, rect.center().y}, *marks);
  paint_marks(painter, rect, state);
  return row;
}

Response thread_row(Ui& ui, const Rect& rect, Id id, const RowState& state, bool is_last) {
  const Response row = place_row(ui, rect, id, state);
  paint_background(ui.painter(), row, state, 36);
  paint_branch(ui.painter(), rect, is_last);
  paint_name(ui, row, state, state.mentions > 0 ? PILL_ROOM : END_ROOM);
  paint_marks(ui.painter(), rect, state);
  return row;
}

void paint_mention_pill(Painter& painter, Vec2 center, uint32_t count) {
  if (count == 0) return;
  const std::string number = count > 99 ? "99+" : std::to_string(count);
  const float width = std::max(caption_size(painter, number, fonts::bold(12)).x + 8, 16.f);
  painter.rect(Rect::around(center, {width, 16}), CornerRadii::same(8), palette::MENTION_RED);
  painter.text(center, CENTER, number, fonts::bold(12), palette::WHITE);
}

}
