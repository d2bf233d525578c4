#pragma once

#include "app/app.h"

// Cards at the top of the window, when the user does what the service might take for spam.
namespace ui::warnings {

void draw_spam_warnings(App&, toolkit::Context&);

}
