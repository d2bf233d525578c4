#pragma once

#include <cstdint>
#include <memory>

#include "toolkit/inside.h"
#include "toolkit/ui.h"

namespace toolkit {

// What stands behind a Ui: a cursor that moves through the room it may use. It lives on the stack during the body.
struct Region {
  Region(ContextState&, Id, LayerId, const Rect& clip, const Rect& max, Layout);
  Region(Region& parent, Id, const Rect& max, Layout);  // inherits style, painter and whether it is enabled

  Id next_region_id() { return id.with('r', regions++); }
  Id next_widget_id() { return id.with('w', widgets++); }

  Rect room() const;  // for a nested region that comes next
  // As room(), for this region: a wrapping row starts a new line when that was too wide for the rest of the last one.
  Rect room_for(Id);
  void take_region(const Rect&);
  float offset_in_line(Id);    // of a region on the middle line of a row, by its last height
  Rect next_rect(Vec2 size);   // where an item of that size goes; a wrapping row starts a new line when it must
  void take(const Rect&);      // moves the cursor past it
  void advance(float points);  // along the direction, exactly
  void use(const Rect& r) { used = used.united(r); }
  void start_line();
  void begin_item();  // before what it holds is made
  void end_item();
  Rect used_rect() const;    // a point when nothing was used
  Vec2 start() const;        // the corner in which the region begins
  void at_least(Vec2 size);  // counts that much as used, from the start

  bool is_row() const { return layout.direction != Direction::TopDown; }
  float snap(float points) const;  // to a whole pixel

  Response respond(const Rect&, Id, Sense);
  // Draws a nested region; its response lies behind what it holds.
  Response run(Region& child, Body body, const Rect& at_least = Rect::nothing());

  ContextState& state;
  Id id;
  Layout layout;
  Rect max;
  Rect used = Rect::nothing();
  Rect given = Rect::nothing();  // counts as used, too: a row's line, which may be higher than its items
  Vec2 cursor;                   // of a row: where the next item begins, top of the line
  float line = 0;                // height of the line so far; of a row: as in the last pass, at least
  float tallest = 0;             // item in this pass
  bool line_empty = true;        // of a wrapping row
  std::shared_ptr<const Style> style;
  Painter painter;
  bool enabled = true, sizing = false;
  uint32_t regions = 0, widgets = 0;
  std::optional<PassPlace> last_panels;  // where its panels at the right and the bottom began, which are read last
  std::optional<PassPlace> first_item;   // of a line from the right: where that began, and the latest
  PassPlace latest_item;
};

inline Response Region::respond(const Rect& rect, Id widget, Sense sense) {
  return state.respond({.id = widget,
                        .layer = painter.layer(),
                        .rect = rect,
                        .clip = painter.clip(),
                        .sense = sense,
                        .enabled = enabled});
}

}
