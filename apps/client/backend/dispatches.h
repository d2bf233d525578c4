#pragma once

#include <string_view>

#include "backend/link.h"

// How the interface treats the gateway's dispatches, by their names.
namespace backend {

// Dispatches share frames, so that a busy account costs at most ten frames a second. Those that come by the dozen can
// wait a little.
Redraw redraw_for(std::string_view dispatch);

// Whether something of a server has changed that an open page about it may show.
bool changes_server(std::string_view dispatch);

}
