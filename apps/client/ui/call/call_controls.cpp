/*
 * Draws the user's own call as a bar of buttons: microphone, camera, sharing and leaving in the
 * middle, an invite button at the left, and at the right the view buttons of a spotlight or a
 * focused stream. The entry point at the end reads the current call, chooses one of two widths for
 * the middle part from the room left, and passes centres or edges to small drawing functions.
 * These look up state anew in each frame and keep only the open volume popout between frames. Most
 * clicks go to app.later instead of acting amid the drawing, so their lambdas capture rectangles
 * and ids by value.
 */
#include "ui/call/call_controls.h"

#include <algorithm>

#include "calls/camera.h"
#include "calls/connection.h"
#include "calls/golive/golive.h"
#include "local/prefs/voice.h"
#include "store/store.h"
#include "ui/call/call_pieces.h"
#include "ui/call/tiles/full_screen.h"
#include "ui/call/tiles/video_focus.h"
#include "ui/invite/invite_dialog.h"
#include "ui/soundboard/picker.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/voice_menu/volume_popout.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::call {
namespace {

using voice_menu::Kind;

constexpr Vec2 BUTTON{40, 40};
// The two widths differ by 96, the space of two buttons 48 apart. draw_middle compares its width
// with FULL exactly, which holds because the width passed in is one of these two constants.
constexpr float FULL = 351, COMPACT = 255;  // the middle buttons together, with and without the last two
constexpr float VIEW_STEP = 46;             // between the buttons at the right edge
constexpr Shades PLAIN{.lit = palette::faint(41)};
constexpr Shades HELD{palette::faint(51), palette::faint(51)};

// Whether the volume popout of the focused stream is open. draw_call_controls resets it when there
// is no such stream or a spotlight takes its place, so it does not reappear with the next stream.
struct VolumePopout {
  bool is_open = false;
  static constexpr auto lives = app::Lives::Channel;
};

// The buttons keep their ids, and so the focus, while their names change.
Response bar_button(Ui& ui, Vec2 center, const char* id, const char* icon, IconLook look) {
  look.glyph = 20;
  look.radius = 8;
  return icon_button_at(ui, Rect::around(center, BUTTON), Id::of("call_bar", id), icon, look);
}

// The colours of icons on a call's panels, which are dark in every theme.
Shades ink_when(bool is_usable) {
  return is_usable ? WHITE_INK : Shades{palette::GREY, palette::GREY};
}

// The panel is 50 high around the 40 high buttons, which leaves 5 above and below. Light themes
// get a more opaque black, as the white icons have to stand out from a bright background.
void paint_panel(Painter& painter, Vec2 left, float width) {
  painter.rect(Rect::anchored(left, {width, 50}, LEFT_CENTER), CornerRadii::same(12),
               palette::black(palette::current().light ? 220 : 150), {1, palette::faint(41)});
}

// Two halves of one rounded shape.
void draw_microphone(App& app, Ui& ui, Vec2 left, Snowflake channel) {
  constexpr Colour RED{218, 62, 68, 255};
  // Without a known user there is nobody to look up, and the default Silence draws an unmuted
  // microphone.
  const Silence silence = app.store()->me ? silence_of(app, channel, app.store()->me->id) : Silence{};
  const Shades fill = silence.by_self ? Shades{{26, 5, 7, 31}, {46, 10, 13, 56}} : PLAIN;
  const Shades ink = silence.muted ? Shades{RED, RED} : WHITE_INK;
  // Draws one half with its own click area. The fill depends on whether the pointer lights the
  // button, which is known only after the button is made, yet it has to lie behind the icon. So a
  // place in the paint order is reserved first and filled in last, and the button's own fill is
  // switched off.
  const auto half = [&](const Rect& rect, CornerRadii corners, const char* id, const char* icon, IconLook look) {
    const size_t behind = ui.painter().reserve();
    look.fill = NO_FILL;
    look.ink = ink;
    const Response button = icon_button_at(ui, rect, Id::of("call_bar", id), icon, look);
    ui.painter().set(behind, {drawcore::shape::RectangleSpec{
                                 .rect = rect, .corners = corners, .fill = fill.when(look.active || is_lit(button))}});
    return button;
  };

  const Rect mute = Rect::anchored(left, BUTTON, LEFT_CENTER);
  // A server's mute is named first, since the user's own toggle does not lift it; the name still
  // tells whether they muted themselves as well.
  const char* name = silence.by_server ? (silence.by_self ? "Server Muted, and Muted by You" : "Server Muted")
                     : silence.muted   ? "Unmute My Microphone"
                                       : "Mute My Microphone";
  const Response toggle =
      half(mute, {.nw = 8, .sw = 8}, "mute", silence.muted ? icons::MICROPHONE_OFF : icons::MICROPHONE,
           {.glyph = 20, .tooltip = name});
  // Screen readers get one label that stays the same, with the state as its value, while the
  // tooltip names what a click does. Under a server's mute the label is the tooltip's text, and
  // the value still tells only of the user's own mute.
  toggle.describe(WidgetNode::Toggle, i18n::translate(silence.by_server ? name : "Mute My Microphone"),
                  silence.by_self ? "on" : "off");
  if (toggle.clicked()) app.later(voice_call::toggle_mute);

  // The arrow begins 1 after the microphone, which leaves a thin line between the halves: with
  // left at 4 they span 4 to 44 and 45 to 65. The menu is placed by the union of both, not by the
  // arrow alone.
  const Rect arrow = Rect::from_size({mute.max.x + 1, mute.min.y}, {20, BUTTON.y}), both = mute.united(arrow);
  const bool is_open = voice_menu::is_open(app, Kind::Audio);
  // Told in each frame, so that an open menu has the current place of the button when the bar
  // moves or changes its width.
  voice_menu::keep_beside(app, Kind::Audio, both);
  if (half(arrow, {.ne = 8, .se = 8}, "microphone_options", is_open ? icons::CHEVRON_UP : icons::CHEVRON_DOWN,
           {.glyph = 10, .tooltip = "More Microphone Options", .active = is_open})
          .clicked())
    app.later([=](App& app) { voice_menu::toggle(app, Kind::Audio, both); });
}

// Green means that there is a feed, the held look that the camera is still starting; a feed wins
// if both are set, in the same order as in camera_tooltip. The grey ink of a call that isn't
// connected is only a look: the click is still passed to toggle_camera.
void draw_camera_button(App& app, Ui& ui, Vec2 center, bool is_connected) {
  const auto& own = app.state<camera::Camera>();
  const Shades fill = own.feed ? Shades{palette::GREEN, {65, 154, 132, 255}} : own.starting ? HELD : PLAIN;
  const IconLook look{.tooltip = camera_tooltip(app), .fill = fill, .ink = ink_when(is_connected)};
  const Response button = bar_button(ui, center, "camera", icons::CAMERA, look);
  if (!camera::is_on(app)) button.must_be_seen();
  if (button.clicked()) app.later(camera::toggle_camera);
}

// The same flag picks the colour and what a click does, so a red button stops the stream and a
// plain one opens the dialog. The ink stays white during a stream even if the connection drops,
// because stopping remains possible.
void draw_share_button(App& app, Ui& ui, Vec2 center, bool is_connected) {
  const bool is_streaming = app.state<golive::Streams>().own.has_value();
  const IconLook look{.tooltip = share_tooltip(app),
                      .fill = is_streaming ? Shades{LIVE_RED, {201, 56, 59, 255}} : PLAIN,
                      .ink = ink_when(is_streaming || is_connected)};
  if (bar_button(ui, center, "share", icons::SCREEN_SHARE, look).clicked())
    app.later(is_streaming ? golive::stop_streaming : golive::open_go_live_dialog);
}

// The button's rectangle goes along with the click, since the picker is opened after this
// function's locals are gone.
void draw_soundboard_button(App& app, Ui& ui, Vec2 center) {
  const Shades fill = soundboard::is_picker_open(app) ? HELD : PLAIN;
  const Response button =
      bar_button(ui, center, "soundboard", icons::AUDIO, {.tooltip = "Soundboard", .fill = fill, .ink = WHITE_INK});
  if (button.clicked()) app.later([rect = button.rect](App& app) { soundboard::toggle_picker(app, rect); });
}

void draw_options_button(App& app, Ui& ui, Vec2 center) {
  const Shades fill = voice_menu::is_open(app, Kind::CallOptions) ? HELD : PLAIN;
  const Response button =
      bar_button(ui, center, "options", icons::MORE, {.tooltip = "More Options", .fill = fill, .ink = WHITE_INK});
  voice_menu::keep_beside(app, Kind::CallOptions, button.rect);
  if (button.clicked()) app.later([rect = button.rect](App& app) { voice_menu::toggle(app, Kind::CallOptions, rect); });
}

// While a stream is focused, this button stops watching and leaves the call alone; only without
// one does it disconnect. Both roles share one place and one id, so a second click on the same
// spot, after the first has taken effect, leaves the call.
void draw_leave_button(App& app, Ui& ui, Vec2 right) {
  const bool is_watching = focused_stream(app);
  const IconLook look{.glyph = is_watching ? 18.f : 22.f,
                      .tooltip = is_watching ? "Stop Watching" : "Disconnect",
                      .fill = LEAVE_FILL,
                      .ink = WHITE_INK,
                      .radius = 12};
  const Rect rect = Rect::anchored(right, {66, 50}, RIGHT_CENTER);
  const char* icon = is_watching ? icons::CLOSE : icons::HANG_UP;
  const Response button = icon_button_at(ui, rect, Id::of("call_bar", "leave"), icon, look);
  if (!is_watching) button.must_be_seen();
  if (button.clicked()) app.later(is_watching ? golive::stop_watching_all : voice_call::leave_voice);
}

// All offsets count from the left edge. The microphone's panel spans 0 to 69, the second one
// starts at 81, and the leave button takes the last 66. For 351 the second panel is 192 wide and
// ends at 273, 12 before the leave button at 285. For 255 it is 96 wide, which fits the camera and
// sharing only. A change to one offset has to be carried into the two widths.
void draw_middle(App& app, Ui& ui, Vec2 left, float width, const voice_call::VoiceCall& call) {
  const auto at = [&](float x) { return left + Vec2{x, 0}; };
  paint_panel(ui.painter(), left, 69);
  paint_panel(ui.painter(), at(81), width - 159);
  draw_microphone(app, ui, at(4), call.channel);
  draw_camera_button(app, ui, at(105), call.connected);
  draw_share_button(app, ui, at(153), call.connected);
  if (width == FULL) {
    draw_soundboard_button(app, ui, at(201));
    draw_options_button(app, ui, at(249));
  }
  draw_leave_button(app, ui, at(width));
}

void draw_invite_button(App& app, Ui& ui, Vec2 center, Snowflake channel) {
  const IconLook look{.glyph = 19, .tooltip = "Invite", .fill = PLAIN, .radius = 8};
  if (icon_button_at(ui, Rect::around(center, {32, 32}), Id::of("call_bar", "invite"), icons::INVITE, look).clicked())
    app.later([=](App& app) { invite::open_dialog(app, channel); });
}

// The name serves as the id too, so no two view buttons in the bar may have the same name.
Response view_button(Ui& ui, Vec2 center, const char* name, const char* icon, Colour ink) {
  const IconLook look{.glyph = 17, .tooltip = name, .fill = PLAIN, .ink = Shades{ink, ink}, .radius = 12};
  return icon_button_at(ui, Rect::around(center, BUTTON), Id::of("call_bar", name), icon, look);
}

Response full_screen_button(App& app, Ui& ui, Vec2 center, Colour ink) {
  return is_full_screen(app) ? view_button(ui, center, "Exit Full Screen", icons::LEAVE_FULL_SCREEN, ink)
                             : view_button(ui, center, "Full Screen", icons::FULL_SCREEN, ink);
}

// The sign is painted here, over the button: four squares of 7 whose centres lie 4.5 from the
// middle on both axes. Each spans 1 to 8, which leaves a gap of 2 between them and makes the sign
// 16 wide.
Response grid_button(Ui& ui, Vec2 center, Colour ink) {
  const Response button = view_button(ui, center, "Grid View", "", ink);
  for (const Vec2 quarter : {Vec2{-1, -1}, {1, -1}, {-1, 1}, {1, 1}})
    ui.painter().rect(Rect::around(center + quarter * 4.5f, {7, 7}), CornerRadii::same(2), ink);
  return button;
}

// `last` is the centre of the rightmost button; the others are counted from it to the left. Grid
// view ends the spotlight by forgetting the focused video.
void draw_spotlight_buttons(App& app, Ui& ui, Vec2 last, Colour ink) {
  if (grid_button(ui, last - Vec2{VIEW_STEP, 0}, ink).clicked())
    app.later([](App& app) { app.state<golive::Streams>().focused_video.reset(); });
  if (full_screen_button(app, ui, last, ink).clicked()) app.later(toggle_spotlight_full_screen);
}

void draw_stream_buttons(App& app, Ui& ui, Vec2 last, Colour ink, Snowflake streamer) {
  // Once the grid is chosen, its button is not even drawn, and the other two keep their places.
  if (!app.state<golive::Streams>().grid_while_watching &&
      grid_button(ui, last - Vec2{2 * VIEW_STEP, 0}, ink).clicked())
    app.later([](App& app) { app.state<golive::Streams>().grid_while_watching = true; });
  const bool is_silent = prefs::stream_percent(app.state<prefs::VoicePrefs>(), streamer) <= 0.1f;
  const Response volume =
      view_button(ui, last - Vec2{VIEW_STEP, 0}, "Stream Volume", is_silent ? icons::SOUND_OFF : icons::SOUND_ON, ink);
  bool& is_open = app.state<VolumePopout>().is_open;
  // The toggle acts at once, not through app.later, so the popout opens in the frame of the click.
  // show_stream_volume then returns whether it is to stay open, which is how it closes itself.
  if (volume.clicked()) is_open = !is_open;
  if (is_open) is_open = voice_menu::show_stream_volume(app, ui.ctx(), streamer, volume.rect);
  if (full_screen_button(app, ui, last, ink).clicked())
    app.later([=](App& app) { golive::toggle_full_screen(app, streamer); });
}

}

void draw_call_controls(App& app, Ui& ui, const palette::Palette& colours, const Rect& bar, bool offers_invite) {
  const voice_call::VoiceCall* call = voice_call::current(app);
  if (!call) return;
  const bool has_spotlight = spotlighted_user(app).has_value();
  const golive::WatchedStream* stream = focused_stream(app);
  if (has_spotlight || !stream) app.state<VolumePopout>() = {};

  // In a narrow bar, the middle buttons first move aside for the view buttons, then get compact. Last, the view buttons
  // are left out.
  const float at_right = has_spotlight ? 20 + 2 * VIEW_STEP : stream ? 20 + 3 * VIEW_STEP : 4;
  // With a stream, a bar of 520 leaves 520 - 4 - 158 = 358 and gets the full width; one of 437
  // leaves 275 and gets the compact one. One of 265 leaves 103, too little even for that, so the
  // view buttons go and the middle is centred.
  const float room = bar.width() - 4 - at_right, width = room >= FULL ? FULL : COMPACT;
  const bool has_room = room >= width;
  const float centred = bar.center().x - width / 2, middle = bar.center().y;
  // The lesser value wins, so the middle is centred until it would touch the view buttons. In the
  // bar of 437 the centre would put it at 91, but 437 - 158 - 255 = 24 is used.
  const float left = has_room ? std::min(centred, bar.max.x - at_right - width) : centred;

  // The invite button spans 12 to 44 from the bar's left edge, so it needs the middle buttons to
  // begin at 52 or later; otherwise it is left out.
  if (offers_invite && left >= bar.min.x + 52) draw_invite_button(app, ui, {bar.min.x + 28, middle}, call->channel);
  draw_middle(app, ui, {left, middle}, width, *call);
  if (!has_room) return;
  const Vec2 last{bar.max.x - 34, middle};
  if (has_spotlight)
    draw_spotlight_buttons(app, ui, last, colours.header_primary);
  else if (stream)
    draw_stream_buttons(app, ui, last, colours.header_primary, stream->streamer);
}

}
