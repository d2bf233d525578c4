#pragma once

#include "platform/screen_reader/tree.h"
#include "toolkit/context.h"

namespace shellglue {

// Accessibility tree: what screen readers learn about the frame that was drawn last.
screen_reader::Tree accessible_tree(toolkit::Context&, const toolkit::PlatformOutput&, const toolkit::WindowInfo&);

}
