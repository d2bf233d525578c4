#pragma once

#include <string>
#include <vector>

#include "store/store.h"
#include "ui/search/query.h"

namespace ui::search {

struct FilterRow {
  Filter kind;  // Word: the row that reveals more filters
  const char *label, *hint, *icon;
  std::string_view words[3]{};  // example values, for the hint's gaps {a}, {b} and {c}
};

// A filter, a person or a value.
struct Suggestion {
  std::string value{};  // the text behind the filter's prefix
  const FilterRow* filter = nullptr;
  const discord::model::User* user = nullptr;
  std::string_view name{};  // the person's name in this place
  bool is_channel = false;
};

// Valid for this frame only.
std::vector<Suggestion> find_suggestions(const store::Store&, const discord::model::Channel&, const TypingContext&,
                                         bool with_more_filters);

std::string completed_query(std::string_view query, const Suggestion&);

}
