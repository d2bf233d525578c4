#pragma once

#include <optional>
#include <vector>

#include "app/app.h"
#include "discord/model/account_id.h"

// Unsaved work. How the program ends at the user's wish (a closed window, "Quit", an update, a second start), and how a
// login ends. Both wait a moment for what is being sent, and ask before something is lost that the user typed or
// attached.
namespace app {

using discord::model::AccountId, discord::model::Snowflake;

struct Losses {
  bool messages = false;          // still being sent
  bool changes = false;           // still being sent: settings, reactions, what is deleted or created
  bool forms = false;             // typed in, or changed, and neither saved nor sent
  bool files = false;             // attached, not sent
  bool drafts = false;            // this machine has no place to keep them, or they go with the login
  bool call = false;              // it would end, and nobody has asked for that
  std::vector<Snowflake> places;  // the channels whose drafts go with the running account's login
  bool any() const { return messages || changes || forms || files || drafts || call; }
};
struct UnsavedForms {  // set in every frame by the code that draws them
  bool any = false;
};
Losses losses(App&);                    // if the program ends now
Losses losses(App&, const AccountId&);  // if that login ends now

struct Ending {
  std::optional<AccountId> account;  // the one to log out; none: the program ends
  Action last;                       // carries out the end; none: quit_at_once
  Action stays;                      // called if the user would rather not
  bool ends_call = false;            // though the user hasn't asked for that
};
struct Leaving {
  std::vector<Ending> endings;  // one after another, the program's last: the next user may be somebody else
  Losses asked;                 // if any: the user is being asked whether to lose them with the first ending
  double since = 0;             // InputState::time
  static constexpr auto lives = Lives::Program;
};
bool may_quit_at_once(App&);
void leave(App&, Action last = {}, Action stays = {}, bool ends_call = false);
void leave_account(App&, const AccountId&, Action last);
void go_on_leaving(App&, toolkit::Context&);  // in every frame
void answer_leaving(App&, bool gives_up);
bool log_out_at_exit(App&);     // the desktop ends: finishes log-outs that lose no words; false: there were none
void stay_after_failure(App&);  // something couldn't be sent, which the user has to see

}
