#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Keyboard focus. The keyboard follows the user, never an answer from the service: see keys_wait in toolkit/keyboard.h,
// too.
namespace app {

void turn_to_view(App&);  // another one has opened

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
