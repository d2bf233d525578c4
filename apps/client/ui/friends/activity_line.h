#pragma once

#include <string>

#include "discord/model/activity.h"
#include "store/store.h"
#include "ui/widgets/names.h"

namespace ui::friends {

std::string activity_text(const Activity&);  // its state, else its details, else its name

// Under a friend's name: an activity, else "In voice", else the custom status, else "Online" or the like.
void paint_activity_line(Ui&, const store::Store&, Snowflake user, Vec2 left_center, float width);

}
