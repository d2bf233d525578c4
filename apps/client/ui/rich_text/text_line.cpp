#include "ui/rich_text/text_line.h"

#include <algorithm>

#include "base/text/characters.h"
#include "drawcore/text/galley.h"
#include "toolkit/groups.h"
#include "toolkit/widget_details.h"

namespace ui::rich_text {
namespace {

constexpr std::string_view OBJECT = "\uFFFC";

}

void TextLine::add(std::string_view letters, Format format) {
  format.line_height = line_height_;
  format.align = Align::Center;
  if (format.ascent == 0) format.ascent = ascent_;
  job_.append(letters, 0, format);
}

void TextLine::add_room(float width, Format format) {
  format.room = width;
  job_.append(OBJECT, 0, format);
}

void TextLine::end_part(Sense sense, Draw draw) {
  const size_t first = parts_.empty() ? 0 : parts_.back().end;
  parts_.push_back({.first = first, .end = job_.sections.size(), .sense = sense, .draw = std::move(draw)});
}

// A space at the end of a row belongs to no part: in right-to-left text it is at the other side.
void TextLine::find_boxes(bool of_words_too) {
  std::vector<size_t> part_of(galley_->job->sections.size());
  for (size_t i = 0; i < parts_.size(); ++i)
    std::fill(part_of.begin() + ptrdiff_t(parts_[i].first), part_of.begin() + ptrdiff_t(parts_[i].end), i);
  for (const auto& row : galley_->rows) {
    size_t end = row.glyphs.size();
    while (end > 0 && text::is_white_space(row.glyphs[end - 1].character)) --end;
    for (size_t i = 0, begin = 0; i < end; begin = i) {
      const size_t part = part_of[row.glyphs[begin].section];
      while (i < end && part_of[row.glyphs[i].section] == part) ++i;
      if (of_words_too || parts_[part].draw) row.add_boxes(begin, i, origin_, parts_[part].boxes);
    }
  }
}

void TextLine::draw_part(Ui& ui, size_t index) {
  Part& part = parts_[index];
  if (part.boxes.empty()) return;
  Placed placed{.boxes = std::move(part.boxes), .part = index};
  // Each box takes clicks by itself, since the rectangle around them all would cover other parts.
  Sense sense = part.sense;
  const Id id = ui.id().with("part", index);
  for (size_t i = 0; i < placed.boxes.size(); ++i) {
    const Response box = ui.interact(placed.boxes[i], i == 0 ? id : id.with(i), sense);
    placed.response = i == 0 ? box : placed.response | box;
    sense.focusable = false;  // Tab stops at it once
  }
  if (part.draw) return part.draw(placed);
  const auto& sections = galley_->job->sections;
  const size_t begin = sections[part.first].begin, end = sections[part.end - 1].end;
  placed.response.describe(WidgetNode::Label, std::string_view(galley_->job->text).substr(begin, end - begin));
}

TextJob& TextLine::changed() {
  if (!changed_) changed_ = *galley_->job;
  return *changed_;
}

void TextLine::recolour(const Placed& placed, Colour colour) {
  for (size_t i = parts_[placed.part].first; i < parts_[placed.part].end; ++i)
    changed().sections[i].format.colour = colour;
}

void TextLine::underline(const Placed& placed, Colour colour) {
  for (size_t i = parts_[placed.part].first; i < parts_[placed.part].end; ++i)
    changed().sections[i].format.underline = {1, colour};
}

float TextLine::width(Ui& ui) const {
  return ui.painter().layout(job_)->rect.width();
}

Response TextLine::place(Ui& ui) {
  galley_ = ui.painter().layout(std::move(job_));
  Vec2 size;  // whole pixels, unlike the galley's own size
  for (const auto& row : galley_->rows) size = {std::max(size.x, row.rect.max.x), row.rect.max.y};
  origin_ = ui.cursor();
  const Response line = ui.allocate_rect(Rect::from_size(origin_, size));
  const bool is_heard = has_listener(ui.ctx());
  if (is_heard || std::ranges::any_of(parts_, [](const Part& part) { return bool(part.draw); })) {
    find_boxes(is_heard);
    for (size_t i = 0; i < parts_.size(); ++i) draw_part(ui, i);
  }
  if (!ui.is_visible(line.rect)) return line;
  if (changed_) galley_ = ui.painter().layout(std::move(*changed_));
  const Unseen unseen(ui);  // hidden from screen readers, since the parts have described their words
  // The marks of vocalised Arabic may reach beyond the line. Many marks on top of each other are clipped, or they would
  // cover other messages.
  Painter painter = ui.painter();
  const Rect ink = galley_->mesh_bounds.moved(origin_), clip = painter.clip();
  const float beyond = line_height_ / 2;
  const Rect room{{clip.min.x, line.rect.min.y - beyond}, {clip.max.x, line.rect.max.y + beyond}};
  if (!galley_->meshed || !room.contains(ink)) painter = painter.with_clip(clip.intersect(room));
  painter.galley(origin_, galley_, drawcore::PLACEHOLDER_COLOUR);
  return line;
}

}
