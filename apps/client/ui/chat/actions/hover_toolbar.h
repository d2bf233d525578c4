#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// Buttons at the upper right corner of the row under the pointer.
void draw_hover_toolbar(App&, Ui&, const Message&, const Rect& row);

// The message whose toolbar is under the pointer. Its row stays hovered, though the toolbar reaches over another row.
std::optional<Snowflake> toolbar_under_pointer(App&, const Ui&);

}
