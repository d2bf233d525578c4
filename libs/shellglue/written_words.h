#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "toolkit/context.h"

namespace shellglue {

// Texts inside a control or a row belong to it: screen readers hear those that its name doesn't contain after the name.
// So code that paints something on a row needn't do anything for screen readers.
class WrittenWords {
 public:
  WrittenWords(const toolkit::Context&, const std::vector<toolkit::WidgetNode>&);  // both must outlive this

  bool are_inside(const toolkit::WidgetNode& text) const { return inside_.contains(&text); }
  std::string_view of(toolkit::Id widget) const;  // the texts that its name doesn't contain

 private:
  struct Holder {
    const toolkit::WidgetNode* widget = nullptr;
    toolkit::Rect place;  // the visible part; for a text within a line, its first row
    std::string said;     // in lower case
    std::string unsaid;
  };

  toolkit::Rect place_of(const toolkit::WidgetNode&) const;
  void place(const toolkit::WidgetNode& text);

  const toolkit::Context& ctx_;
  std::vector<Holder> holders_;
  std::unordered_map<uint64_t, size_t> places_;  // by the widget's id
  std::unordered_set<const toolkit::WidgetNode*> inside_;
};

}
