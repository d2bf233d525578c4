#pragma once

#include "ui/profile/full_profile_host.h"
#include "ui/profile/shown_person.h"

namespace ui::profile {

struct FullProfilePlan {
  Vec2 size;
  float card_width = 0;
  float margin = 0;  // around card and tabs
  float top = 0;     // kept free for the window's own bar
  float radius = 0;
  bool is_narrow = false, is_low = false;  // it takes the window's whole width, or height
};

// A card at the left, tabs at the right.
void draw_full_profile_body(App&, Ui&, const ShownPerson&, const FullProfilePlan&, std::optional<Section>&);

}
