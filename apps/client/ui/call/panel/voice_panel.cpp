#include "ui/call/panel/voice_panel.h"

#include <algorithm>

#include "app/settings/plugins.h"
#include "calls/camera.h"
#include "calls/connection.h"
#include "calls/golive/golive.h"
#include "calls/preferences.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/call/call_pieces.h"
#include "ui/call/panel/connection_popout.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::call {
namespace {

using voice_call::VoiceCall;

constexpr float MARGIN = 6, HEAD = 44, TIMER = 16, BUTTON = 32, HEIGHT = 101;
constexpr float ROOM_FOR_ICONS = 76;
constexpr Colour YELLOW{240, 178, 50, 255}, RED{242, 63, 67, 255};

const char* state_text(const VoiceCall& call, bool waits_for_gateway) {
  if (waits_for_gateway) return "Waiting for Discord…";
  if (call.connected && !call.is_cut_off)
    return call.lacks_speaker ? "No Speaker" : call.lacks_microphone ? "No Microphone" : "Voice Connected";
  if (call.is_cut_off || call.is_rejoining) return "Reconnecting…";
  return call.status == "securing" ? "Securing…" : "RTC Connecting…";
}

Colour state_colour(const VoiceCall& call) {
  constexpr uint32_t SLOW_MS = 150, BAD_MS = 300;
  const bool is_unheard = call.lacks_microphone || call.lacks_speaker;
  const Colour colour = !call.connected || call.is_cut_off       ? YELLOW
                        : is_unheard || call.last_ping >= BAD_MS ? RED
                        : call.last_ping >= SLOW_MS              ? YELLOW
                                                                 : palette::GREEN;
  return palette::legible(colour, palette::current().bg_secondary);
}

// The line of the plug-in CallTimer; none: there isn't one.
std::optional<std::string> timer_text(App& app, const VoiceCall& call) {
  using namespace std::chrono;
  const auto* settings = app::plugin_settings(app, app::plugins::CALL_TIMER);
  if (!settings || !call.connected || !call.first_connected_at) return {};
  return app::plugins::format_elapsed(floor<seconds>(steady_clock::now() - *call.first_connected_at),
                                      settings->get_text("format") == "human");
}

Caption state_tooltip(const VoiceCall& call) {
  if (call.connected && call.lacks_speaker) return voice_call::NO_SPEAKER;
  if (call.connected && call.lacks_microphone) return voice_call::NO_MICROPHONE;
  return call.last_ping ? Caption(std::to_string(*call.last_ping) + " ms") : Caption("Measuring ping…");
}

void draw_state(App& app, Ui& ui, const Rect& head, VoiceCall& call) {
  const std::string_view text = i18n::translate(state_text(call, voice_call::waits_for_gateway(app)));
  const FontSpec font = fonts::bold(14);
  const float width = std::min(caption_size(ui.painter(), text, font).x + 30, head.width() - ROOM_FOR_ICONS);
  const Rect rect = Rect::from_size(head.min + Vec2{0, 1}, {width, 22});
  const Response state = ui.interact(rect, Id::of("voice_state"), Sense::clicks());
  state.hand().describe(WidgetNode::Button, text);
  if (state.clicked()) call.popout_open = !call.popout_open;
  if (!call.popout_open) tooltip(state, state_tooltip(call));

  if (is_lit(state) || call.popout_open) ui.painter().rect(rect, CornerRadii::same(4), palette::current().bg_hover);
  paint_icon(ui.painter(), {rect.min.x + 12, rect.center().y}, icons::CONNECTION, 13, state_colour(call));
  paint_line(ui, {rect.min.x + 24, rect.center().y}, text, font, state_colour(call), width - 24);
  if (call.popout_open) call.popout_open = show_connection_popout(app, ui.ctx(), call, rect);
}

std::string place_text(const store::Store& store, const VoiceCall& call) {
  const Channel* channel = store::channel(store, call.channel);
  const std::string name(channel ? store::channel_display_name(store, *channel) : "");
  const Guild* guild = call.guild ? store::guild(store, *call.guild) : nullptr;
  return guild ? name + " / " + guild->name : "@" + name;
}

void draw_place(App& app, Ui& ui, const Rect& head, const VoiceCall& call) {
  const Rect rect{head.min + Vec2{0, 24}, head.max - Vec2{ROOM_FOR_ICONS, 0}};
  const Response place = ui.interact(rect, Id::of("voice_place"), Sense::clicks());
  const std::string text = place_text(app.store(), call);
  const Colour ink = is_lit(place) ? palette::current().interactive_hover : palette::current().text_muted;
  const Rect line = paint_line(ui, {rect.min.x + 6, rect.center().y}, text, fonts::plain(12.5f), ink, rect.width() - 6);
  if (is_lit(place)) ui.painter().rect({{line.min.x, line.max.y - 1}, line.max}, {}, ink);
  if (tooltip(place.hand().describe(WidgetNode::Button, text), "Open the call").clicked())
    app.later(voice_call::show_call);
}

void draw_isolation_button(App& app, Ui& ui, Vec2 center) {
  const bool on = app.state<prefs::VoicePrefs>().voice_isolation;
  const IconLook look{.glyph = 16,
                      .tooltip = on ? "Voice Isolation: on (click for Studio, no processing)"
                                    : "Voice Isolation: off (click to cut background noise)"};
  const Response button = icon_button_at(ui, Rect::around(center, {BUTTON, BUTTON}), Id::of("voice_isolation"),
                                         icons::VOICE_ISOLATION, look);
  const Colour ink = is_lit(button) ? palette::current().header_primary : palette::current().interactive_normal;
  if (!on) ui.painter().segment(center - Vec2{8, 8}, center + Vec2{8, 8}, {2, ink});
  if (!button.clicked()) return;
  app.later([on](App& app) {
    app.state<prefs::VoicePrefs>().voice_isolation = !on;
    prefs::save_voice(app);
  });
}

void draw_disconnect_button(App& app, Ui& ui, Vec2 center) {
  const Rect rect = Rect::around(center, {BUTTON, BUTTON});
  if (icon_button_at(ui, rect, Id::of("voice_disconnect"), icons::HANG_UP, {.glyph = 17, .tooltip = "Disconnect"})
          .must_be_seen()
          .clicked())
    app.later(voice_call::leave_voice);
}

void paint_timer(Ui& ui, Vec2 left_center, const std::string& elapsed) {
  ui.painter().text(left_center, LEFT_CENTER, i18n::translate_format("Connected for {time}", {{"time", elapsed}}),
                    fonts::plain(12), palette::current().text_muted);
  ui.ctx().request_redraw_after(1);
}

// `on`: the fill while it is sending.
ButtonLook wide_look(const char* icon, std::optional<Colour> on, bool is_connected) {
  const auto& colours = palette::current();
  return {.icon = icon,
          .text_size = 13.5f,
          .bold = false,
          .fill = on ? Shades{*on, *on} : Shades{colours.bg_tertiary.scaled(0.6f), palette::faint(51)},
          .ink = on             ? palette::WHITE
                 : is_connected ? colours.header_primary
                                : colours.text_muted,
          .line = {1, palette::faint(10)}};
}

void draw_camera_button(App& app, Ui& ui, const Rect& rect, bool is_connected) {
  const auto& camera = app.state<camera::Camera>();
  ButtonLook look = wide_look(icons::CAMERA, camera.feed ? std::optional(palette::GREEN) : std::nullopt, is_connected);
  if (camera.starting) look.fill->rest = look.fill->lit;
  const Response button = button_at(ui, rect, Id::of("voice_camera"), "Camera", look);
  if (!camera::is_on(app)) button.must_be_seen();
  if (tooltip(button, camera_tooltip(app)).clicked()) app.later(camera::toggle_camera);
}

void draw_stream_button(App& app, Ui& ui, const Rect& rect, bool is_connected) {
  const bool is_streaming = app.state<golive::Streams>().own.has_value();
  const ButtonLook look =
      wide_look(icons::SCREEN_SHARE, is_streaming ? std::optional(LIVE_RED) : std::nullopt, is_connected);
  if (tooltip(button_at(ui, rect, Id::of("voice_stream"), "Stream", look), share_tooltip(app)).clicked())
    app.later(is_streaming ? golive::stop_streaming : golive::open_go_live_dialog);
}

}

float voice_panel_height(App& app) {
  const VoiceCall* call = voice_call::current(app);
  if (!call) return voice_call::call_asked_for(app) ? HEIGHT : 0;
  return timer_text(app, *call) ? HEIGHT + TIMER : HEIGHT;
}

void draw_voice_panel(App& app, Ui& ui, const Rect& panel) {
  VoiceCall* call = voice_call::current(app);
  VoiceCall started;
  if (!call) {
    const auto channel = voice_call::call_asked_for(app);
    if (!channel) return;
    started.channel = *channel;
    call = &started;
  }
  const Rect head = Rect::from_size(panel.min + Vec2{MARGIN, MARGIN}, {panel.width() - 2 * MARGIN, HEAD});
  draw_state(app, ui, head, *call);
  draw_place(app, ui, head, *call);
  draw_isolation_button(app, ui, {head.max.x - 52, head.center().y});
  draw_disconnect_button(app, ui, {head.max.x - 18, head.center().y});

  const auto elapsed = timer_text(app, *call);
  if (elapsed) paint_timer(ui, {head.min.x + 6, head.max.y + TIMER / 2}, *elapsed);

  const float top = head.max.y + (elapsed ? TIMER : 0) + 7, width = (head.width() - 8) / 2;
  draw_camera_button(app, ui, Rect::from_size({head.min.x, top}, {width, BUTTON}), call->connected);
  draw_stream_button(app, ui, Rect::from_size({head.max.x - width, top}, {width, BUTTON}), call->connected);
}

}
