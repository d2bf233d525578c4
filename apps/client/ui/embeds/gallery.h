#pragma once

#include <optional>
#include <span>

#include "app/app.h"
#include "discord/model/embed.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

struct GalleryItem {
  EmbedMedia media;
  bool is_video = false;
  bool is_covered = false;  // a spoiler
};

// Up to four items form one mosaic of that size; more of them form several, one below the other. Returns the item whose
// spoiler cover was clicked.
std::optional<size_t> draw_gallery(App&, Ui&, std::span<const GalleryItem>, Vec2 size);

}
