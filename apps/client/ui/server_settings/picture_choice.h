#pragma once

#include <functional>

#include "app/file_choice.h"
#include "ui/widgets/names.h"

namespace ui::server_settings {

using app::PictureLimits;

// Asks for one file. A toast reports a file that can't be used; `chosen` doesn't run if the window has closed since.
void choose_picture(App&, const Caption& title, PictureLimits, std::function<void(App&, media::ImageUpload)> chosen);

// Dims a round picture that can be clicked, below words like "CHANGE\nICON".
void paint_change_prompt(Ui&, const Rect& picture, const Caption& words, float text_size);

}
