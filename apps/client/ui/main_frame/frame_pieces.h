/*
 * Gives access to the ordered table of overlay drawers and runs it.
 */
#pragma once

#include <span>

#include "app/app.h"

namespace ui::main_frame {

using FramePiece = void (*)(App&, toolkit::Context&);
std::span<const FramePiece> frame_pieces();

void draw_frame_pieces(App&, toolkit::Context&);

}
