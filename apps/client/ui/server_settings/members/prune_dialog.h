/*
 * Opens and draws the dialog that kicks members long unseen.
 */
#pragma once

#include "app/app.h"
#include "toolkit/fwd.h"

namespace ui::server_settings {

void ask_to_prune(App&);
void draw_prune_dialog(App&, toolkit::Context&, void (*pruned)(App&));

}
