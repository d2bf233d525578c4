#pragma once

#include <vector>

#include "shellglue/clipboard.h"
#include "toolkit/context.h"

namespace shellglue {

// Gives a paste what the clipboard holds, and asks for it only when its frame has come: one before may just have copied
// something. What a program is slow to hand over comes with an Arrival in a later frame, and nothing waits for it.
// Answers where the events of the next frame begin.
std::vector<toolkit::Event>::iterator fill_paste(toolkit::Context&, SystemClipboard&, std::vector<toolkit::Event>&);

bool waits_for_paste(const SystemClipboard&, const std::vector<toolkit::Event>&);  // the next frame has nothing else

}
