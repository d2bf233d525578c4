/*
 * Lays out the window below the title bar, or the login screen while no session is wanted. Rail,
 * voice notice and sidebar come first. The sidebar's rectangle then decides how wide the right
 * panel, the outline and the account card become. The central area is drawn if the right panel
 * leaves room for it. Outline and card come last because they lie over the panels. The sidebar's
 * width lives in the appearance preferences and is changed by dragging.
 */
#include "ui/main_frame/main_frame.h"

#include <algorithm>
#include <cmath>

#include "app/account/session.h"
#include "app/frame_costs.h"
#include "app/navigation.h"
#include "app/settings/preferences.h"
#include "local/prefs/appearance.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/call/call_view.h"
#include "ui/call/dm_call_panel.h"
#include "ui/call/voice_notice.h"
#include "ui/chat/channel_view.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/chat/search_results.h"
#include "ui/forum/forum_view.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/login/login_screen.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/main_frame/home_pages.h"
#include "ui/sidebar/channel_sidebar.h"
#include "ui/sidebar/server_rail.h"
#include "ui/sidebar/user_panel.h"
#include "ui/widgets/names.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::main_frame {
namespace {

constexpr float RAIL_WIDTH = 72;
constexpr float MIN_SIDEBAR = 192, MAX_SIDEBAR = 360;
constexpr float MIN_RIGHT_PANEL = 240, MAX_RIGHT_PANEL = 420, MIN_CHAT = 240;

Frame filled(Colour colour) {
  return {.fill = panel_fill(palette::current(), colour)};
}

void draw_rail(App& app, Context& ctx) {
  const app::TimedSection timed(app, "servers");
  const Panel rail{.side = Panel::Left,
                   .id = Id::of("guild_bar"),
                   .size = RAIL_WIDTH,
                   .line = false,
                   .frame = filled(palette::current().bg_tertiary)};
  rail.show(ctx, [&](Ui& ui) { sidebar::draw_rail(app, ui); });
}

bool has_right_panel(App& app) {
  return search::shown_search(app) || chat::new_thread::is_open(app);
}

// In a narrow window the sidebar shrinks in favour of the chat, down to its own smallest width.
float widest_sidebar(App& app, Context& ctx) {
  constexpr float CHAT = 400;
  // Without a right panel 472 points are reserved, so a window 1000 wide allows the full 360 and
  // one 640 wide falls back to 192. An open right panel raises the reserve to 712, which leaves
  // 288 of 1000.
  const float others = RAIL_WIDTH + CHAT + (has_right_panel(app) ? MIN_RIGHT_PANEL : 0);
  return std::clamp(ctx.screen_rect().width() - others, MIN_SIDEBAR, MAX_SIDEBAR);
}

// The sidebar has the stored width. While its edge is being dragged, the panel uses its own.
Rect draw_sidebar(App& app, Context& ctx) {
  const app::TimedSection timed(app, "sidebar");
  const Id id = Id::of("channel_sidebar");
  // The stored width includes the rail: 375 stored means a sidebar of 303.
  float& stored = app.state<prefs::Appearance>().sidebar_width;
  // std::clamp needs its lower bound not to exceed the upper one. widest_sidebar ensures that by
  // never returning less than MIN_SIDEBAR.
  const float widest = widest_sidebar(app, ctx), width = std::clamp(stored - RAIL_WIDTH, MIN_SIDEBAR, widest);
  const auto edge = ctx.last_response(Panel::resize_handle(id));
  const bool dragged = edge && edge->dragged();
  // Overwrites the width the panel remembers, so a changed preference or window size takes effect
  // at once. During a drag this would pull the edge back in each frame.
  if (!dragged) ctx.data().set(id, PanelState{{{0, 0}, {width, 0}}});

  const Panel panel{.side = Panel::Left,
                    .id = id,
                    .size = width,
                    .min = MIN_SIDEBAR,
                    .max = widest,
                    .resizable = true,
                    .line = false,
                    .frame = filled(palette::current().bg_secondary)};
  const Rect rect = panel.show(ctx, [&](Ui& ui) { sidebar::draw_channel_sidebar(app, ui); }).rect;
  // Written just while dragging. A sidebar squeezed by a narrow window thus keeps its stored width
  // and regains it when the window grows.
  if (dragged) stored = std::round(rect.width() + RAIL_WIDTH);
  // Saved once when the drag ends, not for each step of it.
  if (edge && edge->drag_stopped()) app.later(prefs::save);
  return rect;
}

// In a narrow window the panel shares the space beside the sidebar with the chat, or takes all of it. True: there is
// space left for the chat.
bool draw_right_panel(App& app, Context& ctx, const Rect& sidebar) {
  const app::TimedSection timed(app, "right panel");
  if (!has_right_panel(app)) return true;
  const float room = ctx.screen_rect().max.x - sidebar.max.x;
  const bool leaves_some = room >= MIN_RIGHT_PANEL + MIN_CHAT;
  // The panel gets half the room within its limits: 600 gives 300, 900 gives 420 and leaves 480 to
  // the chat. Below 480 the two minimum widths don't fit together, so the panel takes everything.
  const float width = leaves_some ? std::clamp(std::floor(room / 2), MIN_RIGHT_PANEL, MAX_RIGHT_PANEL) : room;
  const search::Search* search = search::shown_search(app);
  // A search wins over a new thread if both are open. The two have separate ids, so they don't
  // share panel state.
  const Panel panel{.side = Panel::Right,
                    .id = Id::of(search ? "search_panel" : "new_thread"),
                    .size = width,
                    .frame = filled(palette::current().bg_primary)};
  panel.show(ctx, [&](Ui& ui) {
    paint_theme_gradient(ui.ctx(), ui.painter(), ui.max_rect(), 0, Pane::Base);
    search ? chat::draw_search_results(app, ui, *search) : chat::new_thread::draw(app, ui);
  });
  return leaves_some;
}

// What the user is looking at: a channel or a page.
void draw_central_area(App& app, Ui& ui) {
  const app::TimedSection timed(app, "chat");
  paint_theme_gradient(ui.ctx(), ui.painter(), ui.max_rect(), 0, Pane::Base);
  const app::Place& place = app::place(app);
  const Channel* channel = place.channel ? store::channel(app.store(), *place.channel) : nullptr;
  // Without a server, a direct conversation passes this line if it has a channel and the home page
  // isn't asked for.
  if (!place.guild && (place.home || !place.channel)) return draw_home_page(app, ui);
  const Landmark landmark(ui, channel ? store::channel_display_name(app.store(), *channel) : "");
  if (guild_pages::is_shown(app)) return guild_pages::draw_page(app, ui);
  if (forum::is_shown(app)) return forum::draw_forum_channel(app, ui);
  if (call::is_shown(app)) return call::draw_call_view(app, ui);
  chat::draw_channel_view(app, ui, call::draw_dm_call_panel);
}

// One line around sidebar and central area. Its right and bottom edges are outside the window.
void paint_outline(Context& ctx, const Rect& sidebar, float bottom, bool is_below_notice) {
  constexpr float RADIUS = 8, BEYOND = 2;
  const Rect screen = ctx.screen_rect();
  const Rect inside{sidebar.min + Vec2{1, 1}, screen.max + Vec2{BEYOND, BEYOND}};
  // The clip ends at the top of the account card, so the left line doesn't run on behind it.
  Painter painter = ctx.painter({Order::Middle, Id::of("frame_outline")}, {screen.min, {screen.max.x, bottom}});
  // Under the voice notice the top left corner is square, so that it meets the notice without a
  // gap.
  painter.rect(inside, {.nw = is_below_notice ? 0 : RADIUS - 1}, {}, {1, palette::current().border});
}

}

void draw_main_frame(App& app, Context& ctx) {
  if (!app.state<app::Session>().wanted) return login::draw_login_screen(app, ctx);
  login::forget_login_form(app);
  const CentralPanel central{.frame = filled(palette::current().bg_primary)};
  constexpr float TO_EDGE = 8, MIN_CARD = 200;
  draw_rail(app, ctx);
  const bool has_notice = call::draw_voice_notice(app, ctx);
  const Rect sidebar = draw_sidebar(app, ctx);
  // Skipped when the right panel has taken all the room beside the sidebar.
  if (draw_right_panel(app, ctx, sidebar)) central.show(ctx, [&](Ui& ui) { draw_central_area(app, ui); });

  const Rect screen = ctx.screen_rect();
  const float left = screen.min.x + TO_EDGE, bottom = screen.max.y - TO_EDGE;
  // With a sidebar ending at 375 the card is 359 wide and reaches from 8 to 367, spanning rail and
  // sidebar. It is anchored at the bottom, so a taller card grows upwards.
  const float width = std::max(sidebar.max.x - screen.min.x - 2 * TO_EDGE, MIN_CARD);
  const Rect card{{left, bottom - sidebar::user_panel_height(app)}, {left + width, bottom}};
  paint_outline(ctx, sidebar, card.min.y, has_notice);
  sidebar::draw_user_panel(app, ctx, card);
}

void draw_frame_pieces(App& app, toolkit::Context& ctx) {
  for (const FramePiece draw : frame_pieces()) draw(app, ctx);
}

}
