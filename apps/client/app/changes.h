#pragma once

#include "app/requests.h"

namespace app {

// For a change that is shown before the server agrees: `apply` runs now, `undo` if it refuses ({}: nothing). Without an
// answer nobody knows, so the request is repeated: its route says how something shall be, and adds nothing. Of several
// changes to the same fields of one path, what remains is the last one that the server took.
void change(App&, const routes::Call&, const Callback<>& apply, Callback<> undo, const char* failure,
            const char* success = nullptr);
void change(App&, const routes::Call&, const Callback<>& apply, Callback<> undo, Refused);

bool has_unanswered_changes(App&);

}
