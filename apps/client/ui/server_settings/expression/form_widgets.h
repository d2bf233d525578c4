#pragma once

#include <optional>
#include <string>

#include "media/expression_upload.h"
#include "ui/server_settings/expression/forms.h"
#include "ui/settings_frame/page.h"

namespace ui::server_settings {

CustomEmoji custom_emoji(App&);  // of the guild whose settings show

void paint_inside(Ui&, const Rect&, std::string_view address);  // the whole picture, whatever its shape

// With a picture of the emoji that the text names. True: Enter was pressed in it.
bool emoji_field(Ui&, const Caption&, std::string& typed, CustomEmoji = {});

// True: "Browse" was clicked.
bool file_field(Ui&, const std::optional<media::ExpressionUpload>& picked, const Caption& hint);

}
