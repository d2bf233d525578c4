#pragma once

#include "app/app.h"
#include "ui/embeds/media_plan.h"
#include "ui/widgets/names.h"
#include "web/embed_view.h"

namespace ui::embeds {

// A picture or video, as large as it fits into `largest` and the region.
void draw_embed_picture(App&, Ui&, const EmbedMedia&, Vec2 largest, float radius);
void draw_embed_video(App&, Ui&, web::EmbedKey, const Embed&, const MediaPlan&, Vec2 largest, float radius);

// An animation that plays by itself.
void draw_embed_gif(App&, Ui&, const Embed&, Vec2 largest);

}
