#pragma once

#include <string>
#include <vector>

#include "base/lives.h"

namespace json {
class Reader;
class Writer;
}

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
};

// The user's own microphone and ears, kept from run to run.
struct SelfVoice {
  bool self_mute = false, self_deaf = false;

  static constexpr auto lives = base::Lives::Program;
};

bool read(json::Reader&, Notifications&);
void write(json::Writer&, const Notifications&);
bool read(json::Reader&, SelfVoice&);
void write(json::Writer&, const SelfVoice&);

}
