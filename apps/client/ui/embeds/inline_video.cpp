/*
 * Keeps at most one video playing within the messages, in the InlineVideo that the app's state
 * holds. play_video and play_in_web_view each stop the other's playback before they start their
 * own. paint_video puts the current picture into a given box, and draw_full_screen_video uses it
 * for the whole window. That function also runs the check for failed videos, even when nothing is
 * full screen.
 */
#include "ui/embeds/inline_video.h"

#include <algorithm>

#include "app/pages.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/embeds/video_controls.h"
#include "ui/widgets/motion.h"
#include "ui/widgets/open_layers.h"

namespace ui::embeds {
namespace {

// Once the gateway is connected again, a failed video can be started anew.
void forget_failed_video(App& app, InlineVideo& video) {
  // Needs a player, which draw_full_screen_video has checked by then.
  if (!video.player->status().error) return;
  const uint64_t now = app::gateway_returns(app);
  // The first frame after the failure finds no stored count and just records it; a later,
  // different count triggers the reset. The reset goes through app.later because the caller goes
  // on using this video and its player in the same frame.
  if (video.gateway_returns.value_or(now) != now) app.later([](App& app) { app.state<InlineVideo>() = {}; });
  video.gateway_returns = now;
}

}

// The pointer leads into the app's state, so the player behind it is destroyed once another video
// replaces it.
InlineVideo* playing_video(App& app, std::string_view address) {
  auto& video = app.state<InlineVideo>();
  return video.player && video.player->address() == address ? &video : nullptr;
}

void play_video(App& app, const std::string& address) {
  web::stop_player(app);
  if (InlineVideo* video = playing_video(app, address))
    video->player->toggle_play();
  else
    app.state<InlineVideo>() = {.player = std::make_unique<player::Player>(app.ctx(), address, player::Kind::Video)};
}

void toggle_video_mute(App& app) {
  auto& video = app.state<InlineVideo>();
  video.muted = !video.muted;
  if (video.player) video.player->set_muted(video.muted);
}

// The address is taken by value, so it stays valid even if it came from the player that the reset
// destroys.
void play_in_web_view(App& app, web::EmbedKey embed, std::string address, uint32_t background) {
  app.state<InlineVideo>() = {};
  web::play_embed(app, embed, std::move(address), background);
}

bool paint_video(Ui& ui, InlineVideo& video, const Rect& box, float radius) {
  const drawcore::OwnedTexture& picture = video.player->picture();
  if (!picture) return false;
  const auto [width, height] = picture.size();
  const Vec2 natural{float(width), float(height)};
  // The smaller ratio keeps the whole picture visible. 1920 by 1080 in a box of 400 by 300 becomes
  // 400 by 225, centred, with square corners.
  const Vec2 shown = natural * std::min(box.width() / natural.x, box.height() / natural.y);
  // A gap of less than one unit is closed by stretching the picture to the box, and only then do
  // the box's round corners apply.
  const bool fills = box.width() - shown.x < 1 && box.height() - shown.y < 1;
  const Rect place = fills ? box : Rect::around(box.center(), shown);
  ui.painter().image(picture.key(), place, {{0, 0}, {1, 1}}, palette::WHITE, CornerRadii::same(fills ? radius : 0));
  return true;
}

void draw_full_screen_video(App& app, Context& ctx) {
  auto& video = app.state<InlineVideo>();
  if (!video.player) return;
  forget_failed_video(app, video);
  if (video.full_screen) {
    const Id id = Id::of("full_screen_video");
    const open_layers::Turn turn = open_layers::enter(ctx, id, open_layers::Kind::Cover);
    const Rect screen = ctx.screen_rect();
    const Response area = Area{.id = id, .order = Order::Foreground, .pos = screen.min}.show(ctx, [&](Ui& ui) {
      name_layer(ui, WidgetDetails::Dialog, i18n::translate("Video"));
      const Response all = ui.allocate(screen.size(), {.click = true});
      ui.painter().rect(screen, {}, palette::black(255));
      const bool has_picture = paint_video(ui, video, screen, 0);
      draw_video_controls(app, ui, {all, video.player->address(), 0, !has_picture});
    });
    motion::request(ctx, area.layer, {motion::Kind::Off});
    // Escape just leaves full screen; the player is kept and goes on in the message.
    if (open_layers::closed_by_escape(ctx, turn)) video.full_screen = false;
  }
}

}
