#pragma once

#include "drawcore/text/galley.h"

namespace drawcore::text::fonts {
class FontSystem;
}

namespace drawcore::text::text_layout {

// The last row gives up letters until the job's overflow sign fits behind them.
void end_with_overflow_sign(fonts::FontSystem&, Galley&);

}
