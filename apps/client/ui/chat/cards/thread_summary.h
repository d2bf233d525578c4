#pragma once

#include <optional>
#include <string_view>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// A card that opens the thread. Returns its rectangle.
Rect draw_thread_summary(App&, Ui&, std::optional<Snowflake> thread, std::string_view name);

}
