#pragma once

#include "app/app.h"
#include "discord/model/activity.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::profile {

struct ActivityLook {
  Snowflake user;  // who does it
  const palette::Palette& colours;
  bool compact = false;
};

// What somebody does now: one line when there is only its name to tell, else a card with pictures and times.
void draw_activity(App&, Ui&, const Activity&, const ActivityLook&);

}
