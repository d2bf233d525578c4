#pragma once

#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

// For a field whose text was changed for the user: they write on behind its last character.
void focus_at_end(Context&, Id field, std::string_view text);

// For a search to which a key leads: what is typed next takes the place of the old words.
void focus_to_replace(Context&, Id field, std::string_view text);

}
