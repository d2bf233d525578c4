#pragma once

#include <optional>
#include <vector>

#include "app/app.h"
#include "discord/model/account_id.h"

// Unsaved work. The end of the program at the user's wish (a closed window, "Quit", an update, a second start), or of a
// login. It waits a moment for what is on its way, and gives up nothing that the user typed or attached before they
// have agreed.
namespace app {

using discord::model::AccountId, discord::model::Snowflake;

struct Losses {
  bool messages = false;          // on their way
  bool changes = false;           // the same: settings, reactions, what is deleted or created
  bool forms = false;             // typed in, or changed, and neither saved nor sent
  bool files = false;             // attached, not sent
  bool drafts = false;            // this machine has no place to keep them, or they go with the login
  bool call = false;              // whose end nobody has asked for
  std::vector<Snowflake> places;  // the channels of those that go with the running account's login
  bool any() const { return messages || changes || forms || files || drafts || call; }
};
struct UnsavedForms {  // told by whoever draws them, in every frame
  bool any = false;
};
Losses losses(App&);                    // by the end of the program
Losses losses(App&, const AccountId&);  // by the end of that login

struct Ending {
  std::optional<AccountId> account;  // that is logged out; none: the program ends
  Action last;                       // ends it once that is sure; none: ends the program at once
  Action stays;                      // the user would rather not
  bool ends_call = false;            // unasked
};
struct Leaving {
  std::vector<Ending> endings;  // one after the other, the program's last: whoever uses it next may be somebody else
  Losses asked;                 // any: the user is asked whether to give them up to the first ending
  double since = 0;             // InputState::time
  static constexpr auto lives = Lives::Program;
};
bool may_quit_at_once(App&);
void leave(App&, Action last = {}, Action stays = {}, bool ends_call = false);
void leave_account(App&, const AccountId&, Action last);
void go_on_leaving(App&, toolkit::Context&);  // in every frame
void answer_leaving(App&, bool gives_up);
bool log_out_at_exit(App&);     // who waits for it and has written nothing, since the desktop ends; false: nobody
void stay_after_failure(App&);  // something didn't arrive after all, which the user has to see

}
