#pragma once

#include <cstdint>
#include <memory>

#include "toolkit/inside.h"
#include "toolkit/ui.h"

namespace toolkit {

// The state behind a Ui: a cursor that moves through the available room. It exists only while its body runs.
struct Region {
  Region(ContextState&, Id, LayerId, const Rect& clip, const Rect& max, Layout);
  Region(Region& parent, Id, const Rect& max, Layout);  // inherits style, painter and whether it is enabled

  Id next_region_id() { return id.with('r', regions++); }
  Id next_widget_id() { return id.with('w', widgets++); }

  Rect room() const;  // for the next nested region
  // Like room(), for the region with that id: a wrapping row starts a new line if the region was too wide for the rest
  // of the line.
  Rect room_for(Id);
  void take_region(const Rect&);
  float offset_in_line(Id);    // centres a region in a row, by its last height
  Rect next_rect(Vec2 size);   // where an item of that size goes; may start a new line in a wrapping row
  void take(const Rect&);      // moves the cursor past it
  void advance(float points);  // along the direction, exactly
  void use(const Rect& r) { used = used.united(r); }
  void start_line();
  void begin_item();  // call it before the item's widgets are made
  void end_item();
  Rect used_rect() const;    // a point if nothing was used
  Vec2 start() const;        // the corner in which the region begins
  void at_least(Vec2 size);  // at least that much counts as used, from the start

  bool is_row() const { return layout.direction != Direction::TopDown; }
  float snap(float points) const;  // to a whole pixel

  Response respond(const Rect&, Id, Sense);
  // Draws a nested region. For the pointer, the region is behind its contents.
  Response run(Region& child, Body body, const Rect& at_least = Rect::nothing());

  ContextState& state;
  Id id;
  Layout layout;
  Rect max;
  Rect used = Rect::nothing();
  Rect given = Rect::nothing();  // counts as used, too: a row's line, which may be higher than its items
  Vec2 cursor;                   // of a row: where the next item begins, top of the line
  float line = 0;                // height of the line so far; in a row, at least that of the last pass
  float tallest = 0;             // height of the tallest item in this pass
  bool line_empty = true;        // of a wrapping row
  std::shared_ptr<const Style> style;
  Painter painter;
  bool enabled = true, sizing = false;
  uint32_t regions = 0, widgets = 0;
  std::optional<PassPlace> last_panels;  // where its right and bottom panels began, which are read last
  std::optional<PassPlace> first_item;   // in a line that is filled from the right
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
