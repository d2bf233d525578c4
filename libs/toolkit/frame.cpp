#include <algorithm>

#include "toolkit/containers.h"
#include "toolkit/region.h"

namespace toolkit {

namespace {

drawcore::Shape background(const Frame& frame, const Rect& rect) {
  drawcore::shape::List shapes;
  if (frame.shadow.colour.a > 0) shapes.push_back(shadow_of(rect, frame.corners, frame.shadow));
  const bool has_line = frame.line.width > 0 && frame.line.colour != Colour{};
  if (frame.fill != Colour{} || has_line)
    shapes.push_back({drawcore::shape::RectangleSpec{
        .rect = rect, .corners = frame.corners, .fill = frame.fill, .line = has_line ? frame.line : LineStyle{}}});
  return {std::move(shapes)};
}

Rect within(const Rect& rect, const Margin& margin) {
  return {rect.min + Vec2{margin.left, margin.top}, rect.max - Vec2{margin.right, margin.bottom}};
}
Rect around(const Rect& rect, const Margin& margin) {
  return {rect.min - Vec2{margin.left, margin.top}, rect.max + Vec2{margin.right, margin.bottom}};
}

}

Response Frame::show(Ui& ui, Body body) const {
  Region& parent = ui.region();
  Painter& painter = parent.painter;
  const size_t behind = painter.reserve();
  const Id id = parent.next_region_id();
  parent.begin_item();
  parent.state.keep_place(id, painter.layer());
  Rect room = parent.room_for(id);
  room.min.y += parent.offset_in_line(id);

  Region contents(parent, id.with("contents"), within(within(room, outer), inner),
                  Layout::column(parent.is_row() ? Align::Min : parent.layout.cross));
  Ui inside(contents);
  body(inside);

  const Rect rect = around(contents.used_rect(), inner);
  painter.set(behind, background(*this, rect));
  parent.take_region(around(rect, outer));
  return parent.respond(rect, id, Sense::hover());
}

}
