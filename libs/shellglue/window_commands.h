#pragma once

#include "drawcore/textures.h"
#include "shellglue/input.h"
#include "toolkit/output.h"

namespace shellglue {

// Screenshots and closing are the shell's own business: they do nothing here.
void apply_viewport_command(WindowInputState&, SDL_Window*, const toolkit::WindowCommand&);

void show_window(SDL_Window*);

void refresh_viewport_info(toolkit::WindowInfo&, SDL_Window*, float units_per_point);

void set_window_icon(SDL_Window*, const drawcore::RgbaImage&);  // without pixels: none

}
