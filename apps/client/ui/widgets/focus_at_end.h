#pragma once

#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

// For a field whose text was changed for the user: they write on behind its last character.
void focus_at_end(Context&, Id field, std::string_view text);

}
