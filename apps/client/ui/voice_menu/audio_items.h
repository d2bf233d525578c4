#pragma once

#include <vector>

#include "local/prefs/voice.h"
#include "ui/voice_menu/items.h"

// The rows about the microphone and the speaker.
namespace ui::voice_menu {

struct Directions {
  bool input = false, output = false;
};
std::vector<MenuItem> audio_items(App&, Directions);

MenuItem preference_item(App&, const char* label, bool prefs::VoicePrefs::*, Caption tooltip = {});
MenuItem settings_item(const char* label);  // opens the page Voice & Video

}
