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

// What only a screen reader asks of a widget.
struct WidgetDetails {
  struct Row {
    size_t begin = 0, end = 0;  // in characters
    Rect rect;
    std::vector<LetterSides> letters;
  };
  struct ShownName {
    size_t begin = 0, end = 0;  // of the characters in whose place it shows
    std::string name;
  };
  struct Writing {  // of a text field
    CursorRange selection;
    std::vector<Row> rows;  // while it has the focus
    bool multiline = false;
    std::optional<size_t> hidden;  // characters of a password
    std::vector<ShownName> names{};
    std::string example{};  // that stands in the empty field
  };
  struct Range {  // of a slider
    float value = 0, from = 0, to = 0;
    float step = 1;  // by which the right arrow key moves it; 0: that key doesn't
  };
  enum Place : uint8_t { Plain, Landmark, Menu, Dialog };

  struct Words {
    std::string name;     // said in place of the label
    std::string caption;  // what a select box is for, whose label is only the current choice
    std::string hint;     // an explanation beside it
  };

  Words words{};
  std::optional<Writing> writing{};
  std::optional<Range> range{};
  int level = 0;             // of a heading, from 1
  size_t length = 0;         // of a list, with the rows that aren't drawn; 0: nobody knows
  size_t place_in_list = 0;  // of a row, from 1
  Place place = Plain;       // what a Group is
  bool is_painted = false;   // a text that no widget stands for
};

// A part of the window or a list, which may be called like a control in it.
inline bool is_part(const WidgetNode& node) {
  return node.kind == WidgetNode::Group || node.kind == WidgetNode::List;
}

// Said once without standing anywhere, by speak(). It may be called like a control.
inline bool is_only_spoken(const WidgetNode& node) {
  return node.kind == WidgetNode::Notice && !node.rect.positive();
}

// Something to be used, not only read.
bool is_control(WidgetNode::Kind);

// In one line, the later of two is the left one: they were placed from the right, and are read from the left all the
// same.
bool is_placed_backwards(const Rect& earlier, const Rect& later);

// Whether somebody reads PlatformOutput::widgets. Else no name and no detail need be made.
bool has_listener(const Context&);
void set_listener(Context&, bool);  // from the next frame on; also lists the texts that are only painted

// Of a widget that was described in this pass. It keeps its words.
void add_details(const Context&, Id, WidgetDetails);
void add_range(const Context&, Id, const WidgetDetails::Range&);

// Of a text field in which names show in place of letters, and which keeps the cursor out of them.
void add_names(const Context&, Id, CursorRange selection, std::vector<WidgetDetails::ShownName>);

// Of PlatformOutput::widgets, as the last frame left them.
std::vector<size_t> reading_order(const Context&, size_t nodes);

// Of a widget of the last frame.
Id choice_id(Id layer);  // of what speak_choice() says there
std::optional<Sense> sense_of(const Context&, Id);
std::optional<Rect> place_in_sight(const Context&, Id);  // of a text in a line its first row
bool is_in_reach(const Context&, Id);                    // there, enabled and not below a dialog

}
