#include "imaging/drawings.h"

extern "C" [[gnu::visibility("default")]] imaging::DrawSvg* const talverno_svg;

imaging::DrawSvg* const talverno_svg = imaging::in_module::draw_svg;
