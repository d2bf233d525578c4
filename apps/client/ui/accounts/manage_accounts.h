#pragma once

#include "app/app.h"
#include "toolkit/fwd.h"

// The dialog with all accounts of this machine.
namespace ui::accounts::manage_accounts {

void open(App&);
void draw(App&, toolkit::Context&);

}
