#pragma once

#include "base/json/table.h"
#include "base/lives.h"

namespace prefs {

struct Experiments {
  bool spam_warnings = true;  // before the service takes the user for a robot
  bool request_log = false;
  bool spotify_player = false;
  bool emoji_sync = false;  // frequently used emoji go to the account
  bool macos_cameras = false;
  static const json::Table table;
};

struct Advanced {
  Experiments experiments;
  bool debug_logging = false;

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

}
