#pragma once

#include "app/app.h"
#include "discord/model/profile.h"
#include "ui/widgets/names.h"

namespace ui::badges {

// Whose badges a row shows, and on what.
struct Wearer {
  Snowflake id;
  const UserProfile* profile = nullptr;  // null: not loaded
  bool is_me = false;
  bool is_app = false;
  bool on_theme = false;  // the card has the colours of their profile
  Colour ink{};           // of the "+2" for badges without room
};

// Draws a profile's badges: those that the person collected, otherwise those that the service gave them.
void draw_row(App&, Ui&, const Wearer&);

}
