/*
 * Lets the user drag a channel or category to another place in the list. While the rows are drawn,
 * ChannelMarks collects their rectangles and notes a drag that starts; run_channel_drag then needs
 * the complete marks to find the drop slot under the pointer. The marks belong to one frame, while
 * the dragged id stays in the app's state until release or cancellation. Only the release asks for
 * a reorder, through app.later.
 */
#include "ui/sidebar/channel_drag.h"

#include <algorithm>
#include <cmath>

#include "store/channels.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/sidebar/channel_order.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/input_queries.h"

namespace ui::sidebar {
namespace {

using Row = ChannelMarks::Row;

// Empty when nothing is being dragged. It holds an id rather than a pointer, so the channel is
// looked up afresh in each frame.
struct ChannelDrag {
  std::optional<Snowflake> channel;
};

// Joins each category and its channels into one row, for dragging a category.
std::vector<Row> blocks_of(const std::vector<Row>& rows) {
  std::vector<Row> blocks;
  for (const Row& row : rows) {
    // Rows outside any category belong to no block. The rest must come grouped from the top down:
    // a category row from 100 to 130 with channels down to 194 becomes one block from 100 to 194.
    if (!row.category) continue;
    if (blocks.empty() || blocks.back().id != row.category) blocks.push_back({row.rect, *row.category, row.category});
    blocks.back().rect.max.y = row.rect.max.y;
  }
  return blocks;
}

std::optional<Row> nearest_drop_slot(const std::vector<Row>& slots, Snowflake dragged, float y, float reach) {
  const auto distance = [y](const Row& slot) { return std::abs(slot.rect.center().y - y); };
  std::optional<Row> nearest;
  for (const Row& slot : slots) {
    // A slot counts up to `reach` beyond its edges: a row 32 high with its centre at 200 and a
    // reach of 6 takes 178 to 222. The dragged row is no target for itself.
    if (slot.id == dragged || distance(slot) > slot.rect.height() / 2 + reach) continue;
    if (!nearest || distance(slot) < distance(*nearest)) nearest = slot;
  }
  return nearest;
}

void paint_indicator(Painter& painter, const Rect& target, bool below) {
  const Colour colour = palette::current().accent;
  const Vec2 from{target.min.x + 8, below ? target.max.y + 1 : target.min.y - 1};
  painter.segment(from, {target.max.x - 8, from.y}, {2, colour});
  painter.rect(Rect::around(from, {6, 6}), CornerRadii::same(3), colour);
}

void draw_label(Context& ctx, const std::string& text, Vec2 pointer) {
  // Not interactable, so the label that follows the pointer doesn't take its input.
  const Area area{
      .id = Id::of("dragged_channel"), .order = Order::Foreground, .pos = pointer + Vec2{14, 6}, .interactable = false};
  area.show(ctx, [&](Ui& ui) {
    const auto& colours = palette::current();
    const Rect box = ui.allocate({text_width(ui, text, fonts::bold(14)) + 16, 26}).rect;
    ui.painter().rect(box, CornerRadii::same(6), colours.bg_floating, {1, colours.border});
    paint_line(ui, {box.min.x + 8, box.center().y}, text, fonts::bold(14), colours.header_primary);
  });
}

void scroll_near_edge(Ui& ui, float y) {
  constexpr float SHARE = 0.35f, MOST = 18;
  const float above = ui.clip_rect().min.y + 40 - y, below = y - (ui.clip_rect().max.y - 30);
  if (above > 0)
    ui.scroll_by({0, std::min(above * SHARE, MOST)});
  else if (below > 0)
    ui.scroll_by({0, -std::min(below * SHARE, MOST)});
}

}

void ChannelMarks::add(const Response& row, const Channel& channel) {
  rows.push_back({row.rect, channel.id, channel.type == ChannelType::Category ? channel.id : channel.parent_id});
  if (row.drag_started()) taken = channel.id;
}

void run_channel_drag(App& app, Ui& ui, Snowflake guild, const ChannelMarks& marks) {
  auto& dragged = app.state<ChannelDrag>().channel;
  // A running drag keeps its channel; `taken` counts only when there is none.
  if (!dragged) dragged = marks.taken;
  if (!dragged) return;
  const Channel* channel = store::channel(app.store(), *dragged);
  const PointerDrag pointer = pointer_drag(ui.input());
  if (!channel || channel->guild_id != guild || pointer.cancelled) return dragged.reset();
  // Without a position the drag is kept and waits for the next frame.
  if (!pointer.pos) return;

  const float y = pointer.pos->y;
  const bool is_category = channel->type == ChannelType::Category;
  const auto target = is_category ? nearest_drop_slot(blocks_of(marks.rows), *dragged, y, 8)
                                  : nearest_drop_slot(marks.rows, *dragged, y, 6);
  const bool after = target && y > target->rect.center().y;
  // Asks for another frame even if the pointer rests, so that scrolling at the edge goes on.
  ui.ctx().request_redraw();
  if (!pointer.held) {
    // The ids are copied because `dragged` is reset right after. Without a target the drag ends
    // and nothing moves.
    if (target)
      app.later([moved = *dragged, id = target->id, after](App& app) { reorder_channel(app, moved, id, after); });
    return dragged.reset();
  }
  ui.ctx().set_cursor(CursorShape::Grabbing);
  scroll_near_edge(ui, y);
  // A channel dropped on a category's row goes to the top inside it, whichever half is hit, so the
  // line is drawn below that row.
  if (target) paint_indicator(ui.painter(), target->rect, after || (!is_category && target->id == target->category));
  draw_label(ui.ctx(), (is_category ? "" : "# ") + channel->name, *pointer.pos);
}

}
