#pragma once

#include <vector>

#include "shellglue/clipboard.h"
#include "toolkit/context.h"

namespace shellglue {

// A paste gets what the clipboard holds once that is there, and asks for it only when its frame has come: one before
// may just have copied something. What was typed after it waits, but not for long: then the paste falls behind. Answers
// where the events of the next frame begin.
std::vector<toolkit::Event>::iterator fill_paste(toolkit::Context&, SystemClipboard&, std::vector<toolkit::Event>&);

bool waits_for_paste(const SystemClipboard&, const std::vector<toolkit::Event>&);  // the next frame has nothing else

}
