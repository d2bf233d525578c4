/*
 * Declares the tab strip of the full profile, the drawing of a single section and a loading state
 * for it.
 */
#pragma once

#include <string>
#include <vector>

#include "ui/profile/full_profile_host.h"
#include "ui/profile/shown_person.h"

namespace ui::profile {

struct ProfileTab {
  Section section;
  std::string caption;
};
void draw_tabs(Ui&, const palette::Palette&, const std::vector<ProfileTab>&, std::optional<Section>&);

void draw_loading(Ui&, float above);
void draw_section(App&, Ui&, const ShownPerson&, Section);

}
