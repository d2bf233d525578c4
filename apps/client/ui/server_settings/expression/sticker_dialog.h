/*
 * Opens, closes and draws the sticker dialog, and tells whether a new sticker is being uploaded.
 */
#pragma once

#include "discord/model/uploaded.h"
#include "ui/settings_frame/page.h"

// "Upload Sticker" and "Edit Sticker".
namespace ui::server_settings::sticker_dialog {

void open(App&, std::optional<UploadedSticker> edited = {});
void close(App&);
bool is_uploading(App&);
void draw(App&, Context&);

}
