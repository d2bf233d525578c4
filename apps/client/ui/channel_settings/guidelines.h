#pragma once

#include <string>

#include "app/app.h"
#include "ui/widgets/draft_field.h"
#include "ui/widgets/names.h"

// A forum's post guidelines, below a toolbar for their markdown.
namespace ui::channel_settings {

void draw_guidelines(App&, Ui&, std::string& text, bool takes_focus);

// Puts the marker around the selection, or "> " before its lines; nothing if the text would grow too long.
void apply_format_marker(DraftField, std::string_view marker);

}
