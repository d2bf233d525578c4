#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Keyboard focus. It follows the user, never an answer from the service. See also keys_wait in toolkit/keyboard.h.
namespace app {

void turn_to_view(App&);  // called when another view has opened

// Whether the user last acted by keyboard or screen reader, not by the pointer. Then what opens gets the focus.
bool leads_by_keys(App&);

// For an answer that is to open something: it comes too late if the user has gone elsewhere or typed since the
// question. Note now() with the question, and call has_waited_since() with the answer.
struct Moment {
  uint64_t actions = 0;
  std::optional<discord::model::Snowflake> chat{};  // that was in sight
};
Moment now(App&);
bool has_waited_since(App&, Moment);

void follow_user(App&, toolkit::Context&);  // in every frame, before anything reacts to the input

}
