#pragma once

#include <string>
#include <vector>

#include "store/store.h"
#include "ui/search/query.h"

namespace ui::search {

struct FilterRow {
  Filter kind;  // Word: the row that shows more filters
  const char *label, *hint, *icon;
  std::string_view words[3]{};  // which the filter takes, for the hint's gaps {a}, {b} and {c}
};

// A filter, a person or a value.
struct Suggestion {
  std::string value{};  // what follows the filter's prefix
  const FilterRow* filter = nullptr;
  const discord::model::User* user = nullptr;
  std::string_view name{};  // of that person here
  bool is_channel = false;
};

// Good for this frame.
std::vector<Suggestion> find_suggestions(const store::Store&, const discord::model::Channel&, const TypingContext&,
                                         bool with_more_filters);

std::string completed_query(std::string_view query, const Suggestion&);

}
