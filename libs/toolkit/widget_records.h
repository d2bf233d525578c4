#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "toolkit/response.h"

namespace toolkit {

// What a response knows. For the last two, shift by the button's number.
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

// A widget as the next pass will look for it under the pointer. Later ones lie above earlier ones.
struct WidgetRecord {
  Id id;
  LayerId layer;
  Rect rect, clip;
  Sense sense;
  bool enabled = true;      // a disabled one answers nothing, but still covers what lies behind it
  bool takes_text = false;  // Space and Enter are for the text, not clicks
  bool hides_text = false;
  bool must_be_seen = false;  // see Response

  // Filled in by the context.
  bool placed = false;  // false: only its place in the order is kept
  uint32_t happened = 0;
  Vec2 drag_delta{};
  std::optional<Vec2> pointer_pos{};

  Id name{};  // what it is called; an id may say only the how manieth it is

  float tallest_item = 0;  // of a row, which centres all items on it in the next pass

  Id list{}, row{};  // of Rows: where it stands; a row itself has its own id here

  Id radios{};  // of a radio button: its group
  bool is_chosen = false;

  bool covers(Vec2 pos) const { return placed && rect.contains(pos) && clip.contains(pos); }
  bool acts() const { return sense.click || sense.drag; }
};

// From an id to a place in a list. Emptied every pass without giving its memory back.
class IdIndex {
 public:
  static constexpr uint32_t NONE = std::numeric_limits<uint32_t>::max();

  void clear();
  uint32_t find(Id) const;  // NONE: not there
  uint32_t& insert(Id);     // NONE when new; good until the next call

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

// Where a pass stands: how many widgets are made, and how many nodes told to who listens.
struct PassPlace {
  size_t widget = 0, node = 0;
  bool operator==(const PassPlace&) const = default;
};

// What is read before `first`, though it was made after that: the middle before the panels at its right and bottom, and
// in a row that is laid out from the right each item before the last one.
struct ReadBefore {
  PassPlace first, begin, end;
};

// The widgets of one pass, in the order of their making, and the areas that the pointer can meet, from the front on.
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
  const WidgetRecord* thing_at(Vec2) const;  // the topmost that acts, else the smallest, such as a row
  std::vector<size_t> in_reading_order() const;
  std::vector<size_t> reading_order(size_t count, size_t PassPlace::* of) const;
  void clear();
};

}
