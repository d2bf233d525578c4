#pragma once

struct SDL_Window;

// What another program drags onto the window with Wayland. SDL brings files alone, and nothing of a picture or a link
// of a web page. So drags are heard twice, and the addresses that SDL leaves out follow as events of its own kind.
namespace shellglue::wayland {

void follow_drags(SDL_Window*);  // once
void bring_dropped();            // at each SDL_USEREVENT: something that was let go may be here

}
