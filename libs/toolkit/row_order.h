#pragma once

#include <vector>

#include "toolkit/widget_records.h"

// Where the keyboard goes among the rows of a list (toolkit/rows.h), as a pass has placed them. No id: nowhere.
namespace toolkit {

// The row of a list that had the focus last.
struct LeftRow {
  Id row;
};

bool is_row_key(Key);
Id row_after(const PassRecord&, const WidgetRecord& from, Key);  // from the row, or from a button in it
Id row_to_enter(const PassRecord&, Id list, LeftRow);            // by Tab
Id row_nearest_to(const PassRecord&, Id list, Vec2);

}
