#pragma once

#include "ui/widgets/names.h"

// How quests and their orbs look everywhere.
namespace ui {

void paint_orb(Painter&, Vec2 center, float radius);
void paint_quest_progress(Painter&, const Rect& track, float fraction);
Colour quest_title_colour();

}
