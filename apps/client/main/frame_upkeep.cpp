#include "main/frame_upkeep.h"

#include <utility>

#include "app/account/session.h"
#include "app/settings/account_document.h"
#include "media/image_addresses.h"
#include "services/presence/activity_clock.h"
#include "style/fonts.h"
#include "text/i18n.h"
#include "toolkit/context.h"
#include "toolkit/movement.h"
#include "ui/widgets/motion.h"

namespace client {
namespace {

// The session of the last frame. A change of account drops the old one's pictures, so layers that are still fading out
// end at once.
struct MovedFor {
  uint64_t session = 0;
  static constexpr auto lives = base::Lives::Program;
};

}

void follow_language(app::App&, toolkit::Context& ctx) {
  fonts::update_cjk_fonts(ctx, i18n::current_locale());
}

void move_pictures_while_watched(app::App& app, toolkit::Context& ctx) {
  media::set_motion({.images = toolkit::is_watched(ctx), .emoji = app::read_bool_setting(app, "animate_emoji", true)});
}

// Input ends the idle status that others see.
void note_activity(app::App&, toolkit::Context& ctx) {
  presence::note_input(ctx.input().events);
}

void move_layers(app::App& app, toolkit::Context& ctx) {
  const uint64_t session = app.state<app::Session>().number;
  if (std::exchange(app.state<MovedFor>().session, session) != session) ui::motion::stop(ctx);
  ui::motion::run_frame(ctx);
}

}
