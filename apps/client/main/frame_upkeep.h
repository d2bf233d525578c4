#pragma once

#include "app/app.h"

// Steps of a frame that pass on to the lower rooms what they need to know about the application.
namespace client {

void follow_language(app::App&, toolkit::Context&);
void move_pictures_while_watched(app::App&, toolkit::Context&);
void note_activity(app::App&, toolkit::Context&);
void move_layers(app::App&, toolkit::Context&);

}
