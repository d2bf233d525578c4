#pragma once

#include <span>

#include "app/app.h"
#include "discord/model/embed.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// Two to four pictures as one mosaic.
void draw_gallery(App&, Ui&, std::span<const EmbedMedia* const>, Vec2 size);

}
