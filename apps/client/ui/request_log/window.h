#pragma once

#include "app/app.h"

// What the client asks of the network, as it happens: for the curious, and for reports of faults.
namespace ui::request_log {

void show(App&, bool open);
bool is_open(App&);
void draw(App&, toolkit::Context&);  // only while the experiment is on

}
