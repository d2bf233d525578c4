#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "toolkit/context.h"

namespace shellglue {

// The texts that stand in a control or a row belong to it: what its name doesn't say of them is told behind it. So
// whoever paints something on a row needn't think of those who only hear it.
class WrittenWords {
 public:
  WrittenWords(const toolkit::Context&, const std::vector<toolkit::WidgetNode>&);  // which must outlive this

  bool are_inside(const toolkit::WidgetNode& text) const { return inside_.contains(&text); }
  std::string_view of(toolkit::Id widget) const;  // what it doesn't say itself

 private:
  struct Holder {
    const toolkit::WidgetNode* widget = nullptr;
    toolkit::Rect place;  // as far as it is in sight; of a text in a line, its first row
    std::string said;     // in small letters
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
