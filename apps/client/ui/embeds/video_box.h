#pragma once

#include <string_view>

#include "app/app.h"
#include "discord/model/embed.h"
#include "ui/widgets/names.h"
#include "web/embed_view.h"

namespace ui::embeds {

struct Video {
  std::string_view address;
  std::string_view poster;  // empty: none
  Vec2 size;
  float radius = 0;
};

// A video that plays within its message.
void draw_video_box(App&, Ui&, const Video&);
void draw_posted_video(App&, Ui&, const EmbedMedia&, Vec2 size);  // an application's, out of its message

// A video that only the provider's player plays: its poster, and the ways to play it here and in the browser.
void draw_linked_video(App&, Ui&, const Video&, web::EmbedKey, const Embed&);

}
