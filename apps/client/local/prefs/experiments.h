#pragma once

#include "base/lives.h"

namespace json {
class Reader;
class Writer;
}

namespace prefs {

struct Experiments {
  bool spam_warnings = true;  // before the service takes the user for a robot
  bool request_log = false;
  bool spotify_player = false;
  bool emoji_sync = false;  // frequently used emoji go to the account
  bool macos_cameras = false;
};

struct Advanced {
  Experiments experiments;
  bool debug_logging = false;

  static constexpr auto lives = base::Lives::Program;
};

bool read(json::Reader&, Experiments&);
void write(json::Writer&, const Experiments&);
bool read(json::Reader&, Advanced&);
void write(json::Writer&, const Advanced&);

}
