/*
 * Exports one table with the functions that draw SVG and Lottie.
 */
#include "imaging/drawings.h"

extern "C" [[gnu::visibility("default")]] const imaging::DrawingModule talverno_drawings;

const imaging::DrawingModule talverno_drawings{imaging::in_module::draw_svg, imaging::in_module::render};
