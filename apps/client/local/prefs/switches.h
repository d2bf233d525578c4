/*
 * Declares a small record of display settings, already combined and within range, with one
 * function to fill it and one to read it. The record repeats fields of the larger preference
 * records, so a new one needs a member here and a line in set_switches.
 */
#pragma once

#include "local/prefs/appearance.h"
#include "local/prefs/chat.h"
#include "local/prefs/privacy.h"

// What drawing code far from the application asks in every frame.
namespace prefs {

struct Switches {
  bool reduced_motion = false;
  bool open_animations = true;
  float chat_font_size = 16;
  float group_spacing = 16;
  bool underline_links = false;
  bool switch_icons = false;
  RoleColours role_colors = RoleColours::Names;
  bool name_styles = true;
  bool compact_chat = false;
  Density ui_density = Density::Default;
  bool compact_avatars = false;
  bool profile_themes = true;
  // Already 1 when the user has no custom saturation, so readers needn't check for that.
  float custom_color_saturation = 1;
  bool hide_invites = false;
  bool image_descriptions = true;
  bool legacy_chat_input = false;
  bool hour24 = false;
  bool spellcheck = true;
  AnimateStickers animate_stickers = AnimateStickers::Always;

  bool operator==(const Switches&) const = default;
};

// The reference stays valid, but set_switches overwrites what it shows; copy the record to compare
// old with new.
const Switches& switches();  // the interface thread's

void set_switches(const Appearance&, const Chat&, const StreamerMode&, bool desktop_reduces_motion);

}
