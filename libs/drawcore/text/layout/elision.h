#pragma once

#include "drawcore/text/galley.h"

namespace drawcore::text::fonts {
class FontSystem;
}

namespace drawcore::text::text_layout {

// Removes letters from the end of the last row until the job's overflow sign fits there.
void end_with_overflow_sign(fonts::FontSystem&, Galley&);

}
