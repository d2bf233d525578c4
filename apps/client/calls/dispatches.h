#pragma once

#include "app/app.h"
#include "store/as_of.h"

namespace json {
class Reader;
}

namespace voice_call {

void voice_state_changed(app::App&, json::Reader&, store::AsOf);
void voice_states_changed(app::App&, json::Reader&, store::AsOf);  // many at once
void all_told(app::App&, json::Reader&);  // what READY has left out, with everybody's voice states
void voice_server_changed(app::App&, json::Reader&);
void call_changed(app::App&, json::Reader&);  // in a conversation; also a new one
void call_ended(app::App&, json::Reader&);

}
