#pragma once

struct SDL_Window;

// What another program drags onto the window under Wayland. SDL reports only files, not a picture or link from a web
// page. So we listen to drags ourselves, too, and add the addresses that SDL leaves out as events like SDL's own.
namespace shellglue::wayland {

void follow_drags(SDL_Window*);  // once
void bring_dropped();            // call it at each SDL_USEREVENT: something that was dropped may have arrived

}
