/*
 * Declares the account list that the own popout shows as submenu.
 */
#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::accounts {

void draw_account_switcher(App&, Ui&);

}
