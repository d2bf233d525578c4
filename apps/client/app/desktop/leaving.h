#pragma once

#include "app/app.h"

// The end of the program at the user's wish: a closed window, "Quit", an update, a second start. It waits a moment for
// what is on its way, and gives up nothing that the user typed or attached before they have agreed.
namespace app {

struct Losses {
  bool messages = false;  // on their way
  bool changes = false;   // the same: settings, reactions, what is deleted or created
  bool files = false;     // attached, not sent
  bool drafts = false;    // this machine has no place to keep them
  bool any() const { return messages || changes || files || drafts; }
};
Losses losses(App&);

struct Leaving {
  bool is_wanted = false;
  Losses asked;      // any: the user is asked whether to give them up
  Action last;       // ends the program once it is sure; none: at once
  Action stays;      // the user would rather not
  double since = 0;  // InputState::time
  static constexpr auto lives = Lives::Program;
};
void leave(App&, Action last = {}, Action stays = {});
void go_on_leaving(App&, toolkit::Context&);  // in every frame
void answer_leaving(App&, bool gives_up);
void stay_after_failure(App&);  // something didn't arrive after all, which the user has to see

}
