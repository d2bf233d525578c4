#include "ui/call/panel/connection_popout.h"

#include "calls/unseen_listeners.h"
#include "store/names.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/call/panel/ping_chart.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"

namespace ui::call {
namespace {

using voice_call::VoiceCall;

struct Encryption {
  const char *title, *text;
};
constexpr Encryption SECURING{"Securing connection…", "Setting up end-to-end encryption (DAVE)."};
constexpr Encryption SECURE{"Secure Connection", "End-to-end encrypted (DAVE): only people in the call can hear it."};
constexpr Encryption PLAIN{"Not end-to-end encrypted", "The voice server can hear this call."};

std::optional<uint32_t> average_ping(const PingHistory& history) {
  if (history.empty()) return {};
  uint64_t sum = 0;
  for (const voice_call::PingSample& sample : history) sum += sample.milliseconds;
  return uint32_t(sum / history.size());
}

void draw_ping_row(Ui& ui, const char* name, std::optional<uint32_t> ping) {
  const auto& colours = palette::current();
  ui.row([&](Ui& ui) {
    ui.spacing().x = 4;
    label(ui, i18n::translate_format("{name}:", {{"name", i18n::translate(name)}}), fonts::plain(13),
          colours.text_muted);
    label(ui, ping ? std::to_string(*ping) + " ms" : "–", fonts::plain(13), colours.text_normal);
  });
}

// The people who can hear the call but aren't listed in it; empty: there are none.
std::string unseen_names(const store::Store& store, const VoiceCall& call) {
  std::string names;
  for (const Snowflake user : unseen_listeners(call)) {
    if (!names.empty()) names += ", ";
    names += store::user(store, user) ? store::user_display_name(store, user) : to_string(user);
  }
  return names;
}

void draw_encryption(App& app, Ui& ui, const VoiceCall& call) {
  const std::string unseen = unseen_names(app.store(), call);
  if (!unseen.empty()) {
    label(ui, "Somebody unseen can hear this call", fonts::plain(13), palette::current().danger_text);
    label(ui,
          i18n::translate_format("They have its keys, though Discord doesn't show them in the call: {names}",
                                 {{"names", unseen}}),
          fonts::plain(12), palette::current().text_muted);
    return;
  }
  const bool is_secure = call.connected && call.encrypted;
  const Encryption& state = is_secure ? SECURE : call.connected ? PLAIN : SECURING;
  const Colour muted = palette::current().text_muted, ink = is_secure ? palette::legible(palette::GREEN) : muted;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 6;
    paint_icon(ui.painter(), ui.allocate({13, 16}).rect.center(), icons::LOCK, 13, ink);
    label(ui, state.title, fonts::plain(13), ink);
  });
  label(ui, state.text, fonts::plain(12), muted);
}

void draw_connection(App& app, Ui& ui, const VoiceCall& call) {
  const auto& colours = palette::current();
  ui.spacing().y = 2;
  draw_ping_chart(ui, call.ping_history);
  ui.space(10);
  label(ui, call.server.empty() ? Caption("Voice server") : Caption(call.server), fonts::bold(15),
        colours.header_primary);
  ui.space(2);
  draw_ping_row(ui, "Average ping", average_ping(call.ping_history));
  draw_ping_row(ui, "Last ping", call.last_ping);
  ui.space(6);
  label(ui, "You may notice delayed audio at 250 ms or higher. If it doesn't settle, disconnect and join again.",
        fonts::plain(12), colours.text_muted);
  separator(ui, 8);
  draw_encryption(app, ui, call);
}

}

bool show_connection_popout(App& app, Context& ctx, const VoiceCall& call, const Rect& state) {
  Frame frame = frames::popout(12);
  frame.corners = CornerRadii::same(10);
  frame.shadow = {.offset = {0, 6}, .blur = 20, .colour = palette::black(120)};
  const popout::Popout popout{.id = "voice_connection",
                              .at = state.min - Vec2{6, 15},
                              .side = popout::Side::Above,
                              .width = 300,
                              .frame = frame};
  return popout::show(ctx, popout, [&](Ui& ui) {
    open_layers::count_as_inside(ui, state);
    draw_connection(app, ui, call);
  });
}

}
