#pragma once

#include "app/app.h"

// A live list of the client's network requests, for the curious and for bug reports.
namespace ui::request_log {

void show(App&, bool open);
bool is_open(App&);
void draw(App&, toolkit::Context&);  // only while the experiment is on

}
