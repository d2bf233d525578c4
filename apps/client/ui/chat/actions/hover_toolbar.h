#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// Buttons at the upper right corner of the row under the pointer.
void draw_hover_toolbar(App&, Ui&, const Message&, const Rect& row);

// Whose toolbar the pointer is on: that one's row stays hovered though the toolbar reaches over another.
std::optional<Snowflake> toolbar_under_pointer(App&, const Ui&);

}
