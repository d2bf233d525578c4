#pragma once

#include <cstdint>
#include <string>

#include "app/app.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/names.h"

namespace ui::accounts {

// The menu that a row of the popout has opened beside itself.
struct OpenMenu {
  enum Which : uint8_t { None, Status, Orbs, Accounts } which = None;
  Vec2 beside;  // the right top corner of its row
  std::string title;
  bool takes_focus = false;  // a key has opened it
  menu::SubmenuWay way{};
  Id first{}, opener{};  // rows of the popout
};

void draw_own_cards(App&, Ui&, OpenMenu&);
void draw_open_menu(App&, Ui&, OpenMenu&);  // from inside the popout's body

}
