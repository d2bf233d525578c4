#pragma once

#include "local/prefs/appearance.h"
#include "local/prefs/chat.h"
#include "local/prefs/privacy.h"

// The preferences as they were last applied, for drawing code that has no App at hand:
//   prefs::applied().chat.compact
// These are whole records, so a new preference needs no line in this file.
namespace prefs {

struct Applied {
  Appearance appearance{};
  Chat chat{};
  StreamerMode streamer{};
  bool desktop_reduces_motion = false;

  bool reduces_motion() const;
  bool hides_invites() const;
};

const Applied& applied();   // the interface thread's
void set_applied(Applied);  // brings numbers from a hand-edited file within their ranges

}
