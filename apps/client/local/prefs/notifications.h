#pragma once

#include <string>
#include <vector>

#include "base/json/table.h"
#include "base/lives.h"

namespace prefs {

struct Notifications {
  bool desktop_notifications = true;
  bool unread_badge = true;  // on the application's icon
  bool minimize_to_tray = true;

  bool sound_message = true;
  bool sound_current_channel = false;  // also for the channel being read
  bool sound_ring = true;
  bool sounds_off = false;
  std::vector<std::string> muted_cues;  // names of single sounds the user turned off

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

// The user's own microphone and ears, kept from run to run.
struct SelfVoice {
  bool self_mute = false, self_deaf = false;

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

}
