#pragma once

#include "calls/voice_call.h"
#include "ui/widgets/names.h"

namespace ui::call {

// Shows how good the call's connection is and whether it is encrypted, above the voice panel's state. False: it was
// closed.
bool show_connection_popout(App&, Context&, const voice_call::VoiceCall&, const Rect& state);

}
