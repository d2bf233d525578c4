#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "ui/widgets/names.h"

// The user's own badges: to browse, and to arrange for the profile.
namespace ui::badges {

void open_badge_page(App&, std::optional<uint32_t> selected);
void draw_badge_page(App&, Context&);

}
