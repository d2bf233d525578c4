#pragma once

#include <vector>

#include "app/app.h"
#include "discord/model/activity.h"
#include "ui/widgets/names.h"

namespace ui::friends {

struct VoiceCard {
  Snowflake channel;
  std::vector<Snowflake> friends, people;
};
void draw_voice_card(App&, Ui&, const VoiceCard&);

struct ActivityCard {
  Snowflake user;
  const Activity* activity;
  std::vector<Snowflake> together;  // everybody who does the same, if nothing but its name is known
};
bool draw_activity_card(App&, Ui&, const ActivityCard&, int64_t now);  // true: it shows a running time

}
