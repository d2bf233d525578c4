#pragma once

#include <cstdint>

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::server_events {

enum class ListAnswer : uint8_t { Open, Closed, CreateEvent, OpenRoles };

// The header and a card for each upcoming event of the guild, which it loads.
ListAnswer draw_event_list(App&, Ui&, Snowflake guild);

}
