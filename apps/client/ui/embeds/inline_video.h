#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "media/player/player.h"
#include "ui/widgets/names.h"
#include "web/embed_view.h"

// The one video that plays within the messages. It stops when another channel is opened. app::load can't load it: the
// player reads it piece by piece while it plays, and may fail in the middle.
namespace ui::embeds {

struct InlineVideo {
  std::unique_ptr<player::Player> player;
  bool muted = false, full_screen = false;
  std::optional<uint64_t> gateway_returns;  // when it failed
  static constexpr auto lives = app::Lives::Channel;
};

// The player, if it plays the video of that address; else null.
InlineVideo* playing_video(App&, std::string_view address);

void play_video(App&, const std::string& address);  // or pauses it, if it is playing
void toggle_video_mute(App&);
void play_in_web_view(App&, web::EmbedKey, std::string address,
                      uint32_t background);  // stops the video above: one plays at most

// Paints the whole picture into the middle of the box. False: there is none yet.
bool paint_video(Ui&, InlineVideo&, const Rect& box, float radius);

// Draws the video over the whole window if the user wants that. Call it in every frame: it also drops a failed video.
void draw_full_screen_video(App&, Context&);

}
