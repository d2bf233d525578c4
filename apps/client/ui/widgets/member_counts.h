#pragma once

#include "store/members.h"
#include "ui/widgets/names.h"

namespace ui {

// "12 Online" and "340 Members" in a row, each behind its dot. Draws nothing while the number of members isn't known.
void draw_member_counts(Ui&, store::MemberCounts, Colour ink);

}
