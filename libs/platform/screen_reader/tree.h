#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// The window as a screen reader walks through it.
namespace screen_reader {

enum class Role : uint8_t {
  Window,
  Dialog,
  Menu,
  Panel,
  Landmark,
  List,
  ListItem,
  Heading,
  Label,
  Image,
  Link,
  Button,
  Toggle,
  CheckBox,
  Radio,
  Select,
  Slider,
  Field,
  Password,
  MenuItem,
  CheckMenuItem,
  RadioMenuItem,
  Tab,
  Notice,  // spoken when it appears
  Status   // contains notices that consist only of their text
};

// In pixels, from the window's corner.
struct Box {
  int x = 0, y = 0, width = 0, height = 0;
  bool operator==(const Box&) const = default;
};

// From a place in a text up to another, in characters.
struct Span {
  size_t begin = 0, end = 0;
  bool operator==(const Span&) const = default;
};

struct Line {
  struct Letter {
    int left = 0, right = 0;
  };
  size_t begin = 0, end = 0;
  Box box;
  std::vector<Letter> letters{};  // in the order of the text; none: unknown, so they share the line evenly
};

struct FieldText {
  std::string content;  // only dots if it is a password
  size_t anchor = 0, caret = 0;
  std::vector<Line> lines;  // as they are wrapped; none: one line
  bool is_multiline = false;

  // A name that replaces written letters, see put_names().
  struct Name {
    Span heard, written;
  };
  std::vector<Name> names{};
};

struct Range {
  double value = 0, least = 0, most = 0, step = 0;
  bool operator==(const Range&) const = default;
};

struct Node {
  uint64_t id = 0;      // lasts as long as the widget does
  uint32_t parent = 0;  // its index in the tree, which is smaller than this node's
  Role role = Role::Label;
  std::string name, description;
  Box box;
  bool is_enabled = true, is_focusable = false, is_focused = false, is_clickable = false;
  bool is_checked = false, is_selected = false;
  std::optional<bool> is_expanded;  // none: it can't be unfolded
  int level = 0;                    // of a heading
  size_t place = 0, of = 0;         // of a row in its list: 3 of 10, also if the list has rows out of sight; 0: unknown
  std::shared_ptr<const FieldText> text;
  std::optional<Range> range;
};

inline constexpr uint64_t WINDOW = 1;  // the first node's id
inline constexpr uint64_t STATUS = 2;

struct Tree {
  std::vector<Node> nodes;  // the window first
  int left = 0, top = 0;    // of the window on the screen
  bool is_active = false;   // the window has the keyboard
};

}
