#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

// The keyboard follows the user, never an answer from the service. A place that goes away takes no key to another: the
// next ones go nowhere until the user turns to something, with a press, Tab or a step of their own.
namespace app {

void hold_keys(App&);     // the place where the user may be typing has gone
void turn_to_view(App&);  // the user has opened another
bool keys_wait(App&);     // the message box doesn't take the keyboard by itself

// The view's main text field, before it is drawn: what is typed on a button goes there, or while nothing has the
// keyboard. A `part` of the window may have one for its buttons.
void take_words(App&, toolkit::Id field, const toolkit::Rect& part = toolkit::Rect::everything());

// The user's last step was a key's or a screen reader's, not the pointer's: what it leads to gets the focus.
bool leads_by_keys(App&);

// For answers that are to open something: they come too late once the user has gone elsewhere or types.
struct Moment {
  uint64_t deeds = 0;
  std::optional<discord::model::Snowflake> chat{};  // that was in sight
};
Moment now(App&);
bool has_waited_since(App&, Moment);

void follow_user(App&, toolkit::Context&);  // in every frame, before anything answers

}
