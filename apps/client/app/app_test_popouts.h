#pragma once

#include "app/app.h"

namespace app_test {

void change_other_popout(app::App&, int number);
int other_popout(app::App&);

}
