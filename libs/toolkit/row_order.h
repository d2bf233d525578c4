#pragma once

#include <vector>

#include "toolkit/widget_records.h"

// To which row of a list (toolkit/rows.h) the focus moves. The rows are those of a pass. No id: there is none.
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
