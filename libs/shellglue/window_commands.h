#pragma once

#include "drawcore/textures.h"
#include "shellglue/input.h"
#include "toolkit/output.h"

namespace shellglue {

// Does nothing for screenshots and closing, which the shell handles itself.
void apply_viewport_command(WindowInputState&, SDL_Window*, const toolkit::WindowCommand&);

void show_window(SDL_Window*);

void refresh_viewport_info(toolkit::WindowInfo&, SDL_Window*, float units_per_point);

void set_window_icon(SDL_Window*, const drawcore::RgbaImage&);  // an empty image removes it

}
