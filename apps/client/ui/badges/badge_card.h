#pragma once

#include "ui/badges/user_badges.h"
#include "ui/widgets/names.h"

namespace ui::badges {

// Above a badge while the pointer rests on it.
void show_badge_card(Ui&, const Rect& icon, const Badge&);

}
