#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "discord/model/soundboard_sound.h"
#include "ui/soundboard/sound_lists.h"
#include "ui/widgets/names.h"

// What the picker lists: the sounds in their sections, three in a row.
namespace ui::soundboard {

using SoundUses = std::map<std::string, uint32_t>;  // by the sound's id

struct Section {
  Caption title;
  Id id;
  const char* icon = "";
  std::string picture{};  // a guild's icon
  std::vector<const SoundboardSound*> sounds{};
};

// Good for this frame. A section in which nothing matches the search is left out.
std::vector<Section> sections(App&, std::span<const SoundboardSound> defaults, const SoundUses&,
                              std::string_view search);

void draw_section(App&, Ui&, const Section&);

}
