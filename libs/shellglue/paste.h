#pragma once

#include <vector>

#include "shellglue/clipboard.h"
#include "toolkit/context.h"

namespace shellglue {

// Fills a paste with what the clipboard holds. The clipboard is read only when the paste's own frame has come, since a
// frame before it may just have copied something. If another program is slow to hand it over, nothing waits: an Arrival
// brings it in a later frame. Returns where the events of the next frame begin.
std::vector<toolkit::Event>::iterator fill_paste(toolkit::Context&, SystemClipboard&, std::vector<toolkit::Event>&);

bool waits_for_paste(const SystemClipboard&, const std::vector<toolkit::Event>&);  // the next frame has only that paste

}
