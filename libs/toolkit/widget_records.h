#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "toolkit/response.h"

namespace toolkit {

// What has happened to a widget, as bits of a Response. Shift the last two by the button's number.
enum Happened : uint32_t {
  HOVERED = 1 << 0,
  CONTAINS_POINTER = 1 << 1,
  DOWN = 1 << 2,
  DRAG_STARTED = 1 << 3,
  DRAGGED = 1 << 4,
  DRAG_STOPPED = 1 << 5,
  LONG_TOUCHED = 1 << 6,
  DOUBLE_CLICKED = 1 << 7,
  CLICKED_ELSEWHERE = 1 << 8,
  CHANGED = 1 << 9,
  CLICKED = 1 << 16,
  CLICKED_WITHIN = 1 << 24,
};

// What is kept of a widget for finding it under the pointer in the next pass. Later widgets are above earlier ones.
struct WidgetRecord {
  Id id;
  LayerId layer;
  Rect rect, clip;
  Sense sense;
  bool enabled = true;      // a disabled widget doesn't react, but still covers what is behind it
  bool takes_text = false;  // Space and Enter are for the text, not clicks
  bool hides_text = false;
  bool must_be_seen = false;  // see Response
  double keeps_place = 0;     // seconds, see Response

  // Filled in by the context.
  bool placed = false;  // false: only its place in the order is kept
  uint32_t happened = 0;
  Vec2 drag_delta{};
  std::optional<Vec2> pointer_pos{};

  Id name{};  // what it is called; its id may only be a running number

  float tallest_item = 0;  // of a row; the next pass centres all items by it

  Id list{}, row{};  // the Rows and the row it belongs to; for a row, `row` is its own id

  Id radios{};  // of a radio button: its group
  bool is_chosen = false;

  bool covers(Vec2 pos) const { return placed && rect.contains(pos) && clip.contains(pos); }
  bool acts() const { return sense.click || sense.drag; }
};

// From an id to a place in a list. Emptied in every pass, but it keeps its memory.
class IdIndex {
 public:
  static constexpr uint32_t NONE = std::numeric_limits<uint32_t>::max();

  void clear();
  uint32_t find(Id) const;  // NONE: not there
  uint32_t& insert(Id);     // NONE if it is new; valid until the next call

 private:
  struct Slot {
    Id id;
    uint32_t place = NONE, round = 0;
  };
  Slot& slot_of(Id);

  std::vector<Slot> slots_;
  uint32_t round_ = 1;
  size_t used_ = 0;
};

// A list that is one stop of Tab, see toolkit/rows.h.
struct ListRecord {
  Id id;
  LayerId layer;
  Id current;
  bool is_history = false;
};

// A point in a pass: how many widgets were made until then, and how many nodes for screen readers.
struct PassPlace {
  size_t widget = 0, node = 0;
  bool operator==(const PassPlace&) const = default;
};

// Widgets that are read before `first`, though they were made after it: the middle before the panels at its right and
// bottom; and in a row that is laid out from the right, each item before the one that was made before it.
struct ReadBefore {
  PassPlace first, begin, end;
};

// The widgets of one pass, in the order in which they were made, and the areas that the pointer can reach, front to
// back.
struct PassRecord {
  std::vector<WidgetRecord> widgets;
  IdIndex places;
  std::vector<std::pair<LayerId, Rect>> areas;
  std::vector<ListRecord> lists;
  std::vector<ReadBefore> read_before;

  WidgetRecord* find(Id);
  bool has(Id id) const { return places.find(id) != IdIndex::NONE; }
  WidgetRecord& find_or_add(Id, LayerId);
  void add_radio(WidgetRecord&, bool is_chosen);
  LayerId touched_at(Vec2) const;            // no area there: the panels
  const WidgetRecord* thing_at(Vec2) const;  // the topmost that reacts, else the smallest, such as a row
  std::vector<size_t> in_reading_order() const;
  std::vector<size_t> reading_order(size_t count, size_t PassPlace::* of) const;
  void clear();
};

}
