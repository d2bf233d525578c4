/*
 * Declares the drawing of one quest's card, and the fixed height that a grid of them uses.
 */
#pragma once

#include "app/app.h"
#include "discord/commerce/quests.h"
#include "ui/widgets/names.h"

namespace ui::shop {

inline constexpr float QUEST_CARD_HEIGHT = 332;

void draw_quest_card(App&, Ui&, const Rect&, const discord::commerce::Quest&);

}
