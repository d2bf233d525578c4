#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "media/player/player.h"
#include "ui/widgets/names.h"
#include "web/embed_view.h"

// The one video that plays within the messages. It ends with the open channel. It is no page that app::load could load:
// its player reads it piece by piece for as long as it plays, and may fail in the middle.
namespace ui::embeds {

struct InlineVideo {
  std::unique_ptr<player::Player> player;
  bool muted = false, full_screen = false;
  std::optional<uint64_t> gateway_returns;  // when it failed
  static constexpr auto lives = app::Lives::Channel;
};

// The player, if it plays the video of that address; else null.
InlineVideo* playing_video(App&, std::string_view address);

void play_video(App&, const std::string& address);  // or pauses it, if it is that one
void toggle_video_mute(App&);
void play_in_web_view(App&, web::EmbedKey, std::string address,
                      uint32_t background);  // in its place: one plays at most

// Paints the whole picture into the middle of the box. False: there is none yet.
bool paint_video(Ui&, InlineVideo&, const Rect& box, float radius);

// Draws the video over the whole window if that was asked for. In every frame, since it also lets go of a failed video.
void draw_full_screen_video(App&, Context&);

}
