/*
 * Chooses what fills the middle of the window from the current place and paints it over the
 * theme's gradient. The checks run from the most general to the most specific and the first match
 * returns, so their order decides which view wins when several could apply.
 */
#include "ui/main_frame/central_area.h"

#include "app/frame_costs.h"
#include "app/navigation.h"
#include "store/channels.h"
#include "store/names.h"
#include "toolkit/groups.h"
#include "ui/call/call_view.h"
#include "ui/call/dm_call_panel.h"
#include "ui/chat/channel_view.h"
#include "ui/forum/forum_view.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/main_frame/home_pages.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::main_frame {

void draw_central_area(App& app, Ui& ui) {
  const app::TimedSection timed(app, "chat");
  paint_theme_gradient(ui.ctx(), ui.painter(), ui.max_rect(), 0, Pane::Base);
  const app::Place& place = app::place(app);
  const Channel* channel = place.channel ? store::channel(app.store(), *place.channel) : nullptr;
  if (!place.guild && (place.home || !place.channel)) return draw_home_page(app, ui);
  // Comes after the home page branch because draw_home_page opens its own landmark. The name stays
  // empty if the place has no channel or the store doesn't find it.
  const Landmark landmark(ui, channel ? store::channel_display_name(app.store(), *channel) : "");
  if (guild_pages::is_shown(app)) return guild_pages::draw_page(app, ui);
  if (forum::is_shown(app)) return forum::draw_forum_channel(app, ui);
  if (call::is_shown(app)) return call::draw_call_view(app, ui);
  chat::draw_channel_view(app, ui, call::draw_dm_call_panel);
}

}
