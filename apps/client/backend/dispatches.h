#pragma once

#include <string_view>

#include "backend/link.h"

// What the gateway's dispatches are to the interface, told by their names.
namespace backend {

// They share frames, so that a busy account costs no more than ten a second. Nobody waits for a single one of those
// that come by the dozen.
Redraw redraw_for(std::string_view dispatch);

// Something of a server has changed that an open page about it may show.
bool changes_server(std::string_view dispatch);

}
