/*
 * Covers the whole screen with one video, either a watched stream or the one in the spotlight. A
 * stream carries its own full-screen mark in the Streams state, while the spotlight's is kept
 * here. draw_full_screen looks for a marked stream first, lets show_picture paint it and collect
 * the user's wishes, and then carries them out. Escape and a double click both lead back.
 */
#include "ui/call/tiles/full_screen.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/call/tiles/video_focus.h"
#include "ui/call/tiles/video_shapes.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/widgets/motion.h"
#include "ui/widgets/open_layers.h"

namespace ui::call {
namespace {

struct Spotlight {
  bool is_full_screen = false;
  static constexpr auto lives = app::Lives::Program;  // also leaves full screen after a change of account
};

std::optional<Snowflake> full_screen_streamer(App& app) {
  const auto& watched = app.state<golive::Streams>().watched;
  const auto stream = std::ranges::find(watched, true, &golive::WatchedStream::full_screen);
  // Without a marked stream there is no streamer, and the spotlight gets its turn.
  return stream == watched.end() ? std::nullopt : std::optional(stream->streamer);
}

struct Outcome {
  bool leaves = false;
  std::optional<Vec2> menu_at;
};

Outcome show_picture(Context& ctx, const std::optional<Texture>& video) {
  const Id id = Id::of("call_full_screen");
  // Registers the cover among the open layers before it is drawn; the turn received here is what
  // the check for Escape needs below.
  const open_layers::Turn turn = open_layers::enter(ctx, id, open_layers::Kind::Cover);
  const Rect screen = ctx.screen_rect();
  Outcome outcome;
  const Response area = Area{.id = id, .order = Order::Foreground, .pos = screen.min}.show(ctx, [&](Ui& ui) {
    const Response all = ui.allocate(screen.size(), {.click = true});
    ui.painter().rect(screen, {}, palette::black(255));
    // Without a texture the screen stays black but still takes clicks and Escape, so the user can
    // get out.
    if (video) paint_video(ui.painter(), screen, *video, 0);
    if (all.contains_pointer())
      ui.painter().text({screen.max.x - 20, screen.min.y + 20}, RIGHT_TOP, i18n::translate("Esc to exit full screen"),
                        fonts::plain(13), {140, 140, 140, 140});
    outcome.leaves = all.double_clicked();
    if (all.secondary_clicked()) outcome.menu_at = all.pointer_pos();
  });
  motion::request(ctx, area.layer, {motion::Kind::Off});
  // Adds to the double click rather than replacing it, and, unlike ||, asks about Escape in either
  // case.
  outcome.leaves |= open_layers::closed_by_escape(ctx, turn);
  return outcome;
}

}

bool is_full_screen(App& app) {
  return app.state<Spotlight>().is_full_screen || full_screen_streamer(app);
}

void toggle_spotlight_full_screen(App& app) {
  bool& is_on = app.state<Spotlight>().is_full_screen;
  // The flag and the window's command change together; setting one alone would leave the picture
  // and the window in different modes.
  is_on = !is_on;
  app.ctx().send({.kind = WindowCommand::Fullscreen, .flag = is_on});
}

void draw_full_screen(App& app, Context& ctx) {
  if (const auto streamer = full_screen_streamer(app)) {
    const auto [leaves, menu_at] = show_picture(ctx, golive::watched_texture(app, *streamer));
    // Put off with later, as it changes the list of streams that this frame is drawn from. The
    // streamer is captured by value, since the local is gone by then.
    if (leaves) app.later([=](App& app) { golive::toggle_full_screen(app, *streamer); });
    if (menu_at) app.later([=](App& app) { voice_menu::open_stream(app, *streamer, *menu_at); });
  } else if (app.state<Spotlight>().is_full_screen) {
    const auto user = spotlighted_user(app);
    // Without a user in the spotlight nothing is drawn and full screen ends at once; the order of
    // the test also keeps the empty optional from being read.
    if (!user || show_picture(ctx, spotlight_texture(app, *user, ctx.screen_rect().size())).leaves)
      toggle_spotlight_full_screen(app);
  }
}

}
