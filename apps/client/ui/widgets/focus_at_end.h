#pragma once

#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

// For a field whose text was changed for the user. They go on writing at its end.
void focus_at_end(Context&, Id field, std::string_view text);

// For a search field that a shortcut leads to. What the user types next replaces the old words.
void focus_to_replace(Context&, Id field, std::string_view text);

}
