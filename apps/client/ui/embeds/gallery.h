#pragma once

#include <bitset>
#include <optional>
#include <span>

#include "app/app.h"
#include "discord/model/embed.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

using Covered = std::bitset<4>;

// Two to four pictures as one mosaic. Answers with the picture whose spoiler cover was clicked.
std::optional<size_t> draw_gallery(App&, Ui&, std::span<const EmbedMedia* const>, Vec2 size, Covered = {});

}
