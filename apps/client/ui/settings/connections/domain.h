#pragma once

#include "app/app.h"

// A web domain is linked by publishing a proof that the service hands out, as a DNS record or as a file.
namespace ui::settings::connections {

void open_domain_dialog(App&);
void draw_domain_dialog(App&, toolkit::Context&);

}
