#pragma once

#include "app/app.h"

// The login from the service's page goes to the server in the form. One on another machine is named first.
namespace ui::login {

void log_in_by_page(App&);
void draw_page_question(App&, toolkit::Context&);

}
