/*
 * Draws the page of a voice channel: a header across the top, the stage below it, and the chat at
 * the right if it is open. The stage holds the call if the user is in this very channel, and the
 * screen for joining otherwise. In a call, the large picture takes its share first, the tiles get
 * what remains, and the controls have a strip at the bottom. The channel comes from the app's
 * current place and is looked up anew in each frame, so is_shown has to hold before the page is
 * drawn.
 */
#include "ui/call/call_view.h"

#include <algorithm>

#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "calls/voice_call.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "ui/call/call_controls.h"
#include "ui/call/call_pieces.h"
#include "ui/call/join_screen.h"
#include "ui/call/tiles/stream_bar.h"
#include "ui/call/tiles/stream_viewer.h"
#include "ui/call/tiles/video_focus.h"
#include "ui/call/tiles/video_grid.h"
#include "ui/chat/footer.h"
#include "ui/chat/list/message_list.h"
#include "ui/chat/list/selection.h"
#include "ui/invite/invite_dialog.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::call {
namespace {

constexpr float HEADER = 48, CONTROLS = 88, MARGIN = 16;

// Null unless the place has both a guild and a channel, the store knows that channel, and it is a
// voice one. A private call therefore has no page here.
const Channel* shown_channel(App& app) {
  const app::Place& place = app::place(app);
  const Channel* channel = place.guild && place.channel ? store::channel(app.store(), *place.channel) : nullptr;
  return channel && is_voice(channel->type) ? channel : nullptr;
}

bool may_invite(App& app, const Channel& channel) {
  return store::allows(app.store(), channel.id, CREATE_INSTANT_INVITE);
}

// Returns where the buttons begin.
float draw_header_buttons(App& app, Ui& ui, Vec2 right, const Channel& channel) {
  const auto next = [&](const char* id, const char* icon, const char* name, bool active) {
    const Rect rect = Rect::anchored(right, {34, 34}, RIGHT_CENTER);
    // Each button takes 34 and a gap of 6, from right to left. With the right edge at 588,
    // inviting spans 554 to 588 and the chat 514 to 548, and 508 is returned. Without the
    // permission the invite button is not made at all, and the chat moves into its place.
    right.x -= 40;
    return icon_button_at(ui, rect, Id::of(id), icon, {.glyph = 18, .tooltip = name, .active = active, .radius = 8});
  };
  if (may_invite(app, channel) && next("call_header_invite", icons::INVITE, "Invite to Voice", false).clicked())
    app.later([id = channel.id](App& app) { invite::open_dialog(app, id); });
  // A reference into the app's state, changed at once by the click. draw_call_view has read the
  // chat's width before the header is drawn, so the layout follows in the next frame.
  bool& is_open = app.state<app::CallChat>().is_open;
  if (next("call_header_chat", icons::BUBBLE, is_open ? "Hide Chat" : "Show Chat", is_open).clicked())
    is_open = !is_open;
  return right.x;
}

// Needs a current call, which it dereferences unchecked; draw_header calls it only if the user is
// in the shown channel.
void paint_status(App& app, Ui& ui, Vec2 left) {
  const voice_call::VoiceCall& call = *voice_call::current(app);
  const Colour muted = palette::current().text_muted;
  // The first that holds wins: a lost connection is told before any step of connecting, and an
  // unknown status falls through to the plain text.
  const char* step = call.is_cut_off                      ? "Reconnecting…"
                     : voice_call::waits_for_gateway(app) ? "Waiting for Discord…"
                     : call.status == "discovering"       ? "Connecting (network)…"
                     : call.status == "securing"          ? "Securing…"
                                                          : "Connecting…";
  // Time is counted from the first connection, so after a reconnection it goes on instead of
  // starting at zero. While cut off, the step is shown in its place, and no redraw for the next
  // second is asked for.
  const bool counts = call.connected && call.first_connected_at && !call.is_cut_off;
  const std::string text =
      counts ? running_time(ui.ctx(), *call.first_connected_at) : std::string(i18n::translate(step));
  ui.painter().circle(left + Vec2{12, 0}, 2, muted);
  ui.painter().text(left + Vec2{22, 0}, LEFT_CENTER, text, fonts::plain(13),
                    counts ? palette::legible(palette::GREEN) : muted);
}

void draw_header(App& app, Ui& ui, const Rect& rect, const Channel& channel) {
  constexpr float BESIDE_NAME = 170;  // kept free for the status or the stream
  const auto& colours = palette::current();
  const float middle = rect.center().y, left = rect.min.x + 42;
  const bool is_here = voice_call::is_in(app, channel.id);
  ui.painter().segment({rect.min.x, rect.max.y - 0.5f}, {rect.max.x, rect.max.y - 0.5f}, {1, colours.border});
  paint_icon(ui.painter(), {rect.min.x + 24, middle}, icons::SOUND_ON, 18, colours.interactive_normal);
  const float end = draw_header_buttons(app, ui, {rect.max.x - 12, middle}, channel);
  // The name gets what lies between its start and the buttons, less 170 if the user is here. With
  // 42 as its start and 508 as the buttons', that is 296. It never gets less than 40, even if it
  // then runs into the space beside it.
  const float room = std::max(end - left - (is_here ? BESIDE_NAME : 0), 40.f);
  const float start = paint_line(ui, {left, middle}, channel.name, fonts::bold(16), colours.header_primary, room).max.x;
  // A focused stream of this channel takes the place beside the name, so the status of the call
  // shows only without one.
  if (const golive::WatchedStream* stream = focused_stream_in(app, channel.id)) {
    paint_icon(ui.painter(), {start + 12, middle}, icons::CHEVRON_RIGHT, 10, colours.text_muted);
    draw_stream_info_bar(app, ui, colours, {{start + 24, rect.min.y}, {end, rect.max.y}}, *stream);
  } else if (is_here) {
    paint_status(app, ui, {start, middle});
  }
}

void draw_call(App& app, Ui& ui, const Rect& area, const Channel& channel) {
  const auto& colours = palette::current();
  const Rect bar{{area.min.x, area.max.y - CONTROLS}, area.max};
  const Rect body{area.min + Vec2{MARGIN, MARGIN}, {area.max.x - MARGIN, bar.min.y}};
  // Has to come before the grid, as it returns the part of the body that is left for the tiles.
  // The whole body comes back if no large picture was drawn.
  const Rect tiles = draw_large_picture(app, ui, colours, body, channel.id);
  // The size alone does not tell: a stream can be focused while the grid fills the body. Only with
  // neither does the grid get the permission to invite, while the controls get it in both cases.
  const bool is_all_tiles = tiles == body && !focused_stream(app);
  draw_video_grid(app, ui, colours, tiles, channel.id, is_all_tiles && may_invite(app, channel));
  draw_call_controls(app, ui, colours, bar, may_invite(app, channel));
}

void draw_chat_title(App& app, Ui& ui, const Channel& channel) {
  const auto& colours = palette::current();
  const Rect row = ui.allocate({ui.available_width(), 44}).rect;
  const float middle = row.center().y;
  paint_icon(ui.painter(), {row.min.x + 24, middle}, icons::BUBBLE, 16, colours.interactive_normal);
  // The 84 taken off are the 40 before the name and 44 at the right, where the close button begins
  // 38 from the edge.
  paint_line(ui, {row.min.x + 40, middle}, channel.name, fonts::bold(15), colours.header_primary, row.width() - 84);
  const Rect close = Rect::around({row.max.x - 24, middle}, {28, 28});
  if (close_button_at(ui, close, Id::of("call_chat_close"), {.glyph = 12, .tooltip = "Close Chat"}).clicked())
    app.later([](App& app) { app.state<app::CallChat>().is_open = false; });
}

void draw_chat(App& app, Ui& ui, const Channel& channel) {
  const Frame filled{.fill = panel_fill(palette::current(), palette::current().bg_primary)};
  // Asked for in each frame in which the chat is drawn, not just when it opens, so a change of
  // channel needs no step of its own.
  app::load_messages(app, channel.id);
  chat::copy_selected_messages(app, ui.ctx(), channel.id);
  Panel{.side = Panel::Top, .id = Id::of("call_chat_title"), .size = 44, .frame = filled}.show(
      ui, [&](Ui& ui) { draw_chat_title(app, ui, channel); });
  chat::draw_footer(app, ui, channel);
  // The central panel takes the space that the title and the footer have left, so it has to be
  // shown last.
  CentralPanel{.frame = filled}.show(ui, [&](Ui& ui) { chat::draw_message_list(app, ui, channel); });
}

}

bool is_shown(App& app) {
  return shown_channel(app);
}

void draw_call_view(App& app, Ui& ui) {
  // Dereferenced without a check: call this only while is_shown holds.
  const Channel& channel = *shown_channel(app);
  const Rect all = ui.max_rect();
  // About a third of the page, within limits: a page of 1000 gives 340, one of 800 gives 300
  // instead of 272, and one of 1400 gives 420 instead of 476. Zero stands for a closed chat here
  // and below.
  const float chat_width = app.state<app::CallChat>().is_open ? std::clamp(0.34f * all.width(), 300.f, 420.f) : 0;
  const Rect stage{{all.min.x, all.min.y + HEADER}, {all.max.x - chat_width, all.max.y}};
  ui.painter().rect(all, {}, palette::current().bg_tertiary);
  draw_header(app, ui, {all.min, {all.max.x, stage.min.y}}, channel);
  ui.child({.rect = stage}, [&](Ui& ui) {
    // Keeps what is drawn in the stage, such as tiles that are scrolled, from showing over the
    // header or the chat.
    ui.set_clip_rect(stage);
    if (voice_call::is_in(app, channel.id)) return draw_call(app, ui, stage, channel);
    draw_join_screen(app, ui, stage.grown(-MARGIN), channel);
  });
  if (chat_width == 0) return;
  const Rect chat{{stage.max.x, stage.min.y}, all.max};
  ui.child({.rect = chat, .id = Id::of("call_chat")}, [&](Ui& ui) { draw_chat(app, ui, channel); });
  // From the chat's top left to the stage's bottom right, which is an upright line as both share
  // the same x. It comes after both children so that their fills do not cover it.
  ui.painter().segment(chat.min, stage.max, {1, palette::current().border});
}

void open_chat(App& app, Snowflake channel) {
  app::open_channel(app, channel);
  app::reveal_chat(app);
}

}
