#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/response.h"

namespace toolkit {

// Where a letter begins and ends, from left to right.
struct LetterSides {
  float left = 0, right = 0;
};

// What only screen readers need to know about a widget.
struct WidgetDetails {
  struct Row {
    size_t begin = 0, end = 0;  // in characters
    Rect rect;
    std::vector<LetterSides> letters;
  };
  struct ShownName {
    size_t begin = 0, end = 0;  // of the characters that the name replaces
    std::string name;
  };
  struct Writing {  // of a text field
    CursorRange selection;
    std::vector<Row> rows;  // while it has the focus
    bool multiline = false;
    std::optional<size_t> hidden;  // characters of a password
    std::vector<ShownName> names{};
    std::string example{};  // the hint that an empty field shows
  };
  struct Range {  // of a slider
    float value = 0, from = 0, to = 0;
    float step = 1;  // by which the right arrow key moves it; 0: it doesn't
  };
  enum Place : uint8_t { Plain, Landmark, Menu, Dialog };

  struct Words {
    std::string name;     // said instead of the label
    std::string caption;  // of a select box, whose label is only the current choice
    std::string hint;     // an explanation beside it
  };

  Words words{};
  std::optional<Writing> writing{};
  std::optional<Range> range{};
  int level = 0;             // of a heading, from 1
  size_t length = 0;         // of a list, including rows that aren't drawn; 0: unknown
  size_t place_in_list = 0;  // of a row, from 1
  Place place = Plain;       // what a Group is
  bool is_painted = false;   // a painted text that doesn't belong to a widget
};

// A part of the window or a list. It may have the same name as a control in it.
inline bool is_part(const WidgetNode& node) {
  return node.kind == WidgetNode::Group || node.kind == WidgetNode::List;
}

// A text of speak(), which is said once and has no place in the window. It may have the same name as a control.
inline bool is_only_spoken(const WidgetNode& node) {
  return node.kind == WidgetNode::Notice && !node.rect.positive();
}

// Whether it can be used, not only read.
bool is_control(WidgetNode::Kind);

// Whether two widgets of one line were placed from the right. They are still read from the left.
bool is_placed_backwards(const Rect& earlier, const Rect& later);

// Whether something reads PlatformOutput::widgets. If not, names and details needn't be made.
bool has_listener(const Context&);
void set_listener(Context&, bool);  // from the next frame on; also lists the texts that are only painted

// Adds details to a widget that was described in this pass. Its words stay.
void add_details(const Context&, Id, WidgetDetails);
void add_range(const Context&, Id, const WidgetDetails::Range&);

// For a text field that shows names instead of some letters, and keeps the cursor out of them.
void add_names(const Context&, Id, CursorRange selection, std::vector<WidgetDetails::ShownName>);

// The order in which to read PlatformOutput::widgets of the last frame.
std::vector<size_t> reading_order(const Context&, size_t nodes);

// These are about widgets of the last frame.
Id choice_id(Id layer);  // of the node for speak_choice() in that layer
std::optional<Sense> sense_of(const Context&, Id);
std::optional<Rect> place_in_sight(const Context&, Id);  // for a text within a line, its first row
bool is_in_reach(const Context&, Id);                    // it exists, is enabled and isn't below a dialog

}
