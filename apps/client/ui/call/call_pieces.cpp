/*
 * Holds small pieces for the screens of a call: texts for time and tooltips, centred lines,
 * avatars, the rings of a ringing call, and who is silenced and how. They keep nothing themselves
 * and read the app's state on each call. What moves asks the context for its next frame, and
 * movement gives way to a still look if the user prefers less of it.
 */
#include "ui/call/call_pieces.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "calls/camera.h"
#include "calls/golive/golive.h"
#include "calls/voice_call.h"
#include "local/prefs/applied.h"
#include "local/prefs/notifications.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "toolkit/movement.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::call {

std::string running_time(Context& ctx, std::chrono::steady_clock::time_point since) {
  const auto elapsed = std::chrono::steady_clock::now() - since;
  const auto whole = std::chrono::floor<std::chrono::seconds>(elapsed);
  // Asks for the next frame just when the second is full: after 12.3 seconds the text stands for
  // 12, and the redraw comes 0.7 seconds later.
  ctx.request_redraw_after(1 - std::chrono::duration<double>(elapsed - whole).count());
  return format::media_duration(double(whole.count()));
}

const char* camera_tooltip(App& app) {
  const auto& own = app.state<camera::Camera>();
  if (own.feed) return "Turn Off Camera";
  if (own.starting) return "Starting your camera…";
  return voice_call::is_connected(app) ? "Turn On Camera" : "Turn On Camera (once you're connected)";
}

const char* share_tooltip(App& app) {
  if (app.state<golive::Streams>().own) return "Stop Streaming";
  return voice_call::is_connected(app) ? "Share Your Screen" : "Share Your Screen (once you're connected)";
}

// Measures the caption as shown, in bold 14, so buttons that use this size have to draw it in that
// font. A text 100 wide with padding 16 needs 132, which wins over a least width of 120; the
// height is never changed.
Vec2 button_size(Ui& ui, const Caption& caption, Vec2 least, float padding) {
  return {std::max(least.x, caption_size(ui.painter(), caption.shown(), fonts::bold(14)).x + 2 * padding), least.y};
}

void paint_centred_line(Ui& ui, Vec2 center, std::string_view text, const FontSpec& font, Colour colour,
                        float max_width) {
  // A text wider than max_width is centred as if it were just that wide, so it begins at the left
  // edge of its room.
  const float width = std::min(text_width(ui, text, font), max_width);
  paint_line(ui, center - Vec2{width / 2, 0}, text, font, colour, max_width);
}

void paint_user_avatar(App& app, Ui& ui, const Rect& rect, Snowflake id) {
  const User* user = store::user(app.store(), id);
  user ? paint_avatar(ui, rect, *user) : paint_avatar(ui, rect, "", "?");
}

// Two rings run half a period apart, each growing by 22 and fading to nothing, so its jump back to
// the start is not seen. At 0.4 seconds the phases are 0.25 and 0.75, and the rings have grown by
// 5.5 and 16.5. With reduced motion there is one still ring instead.
void paint_ringing_rings(Ui& ui, Vec2 center, float radius) {
  constexpr double PERIOD = 1.6;
  constexpr float GROWTH = 22;
  constexpr double STEP = PERIOD / GROWTH;  // in which it grows by a point
  if (prefs::applied().reduces_motion()) return ui.painter().circle(center, radius + 6, {}, {2, {60, 60, 60, 60}});
  paint_moving(ui.ctx(), ui.painter(), Pace::Smooth, [=](double time) {
    drawcore::shape::List rings;
    for (const double lead : {0., 0.5}) {
      const auto phase = float(std::fmod(time / PERIOD + lead, 1));
      rings.push_back({drawcore::shape::CircleSpec{.center = center,
                                                   .radius = radius + 2 + GROWTH * phase,
                                                   .line = {2, palette::WHITE.scaled(0.45f * (1 - phase))}}});
    }
    return Pose{{std::move(rings)}, STEP};
  });
}

float speaking_strength(Context& ctx, Id id, bool is_speaking, double fade_seconds) {
  return prefs::applied().reduces_motion() ? is_speaking : ctx.animate_bool(id, is_speaking, fade_seconds);
}

const char* Silence::icon() const {
  // Being deafened is shown before being muted if both hold.
  return deafened ? icons::DEAFENED : muted ? icons::MICROPHONE_OFF : nullptr;
}

Silence silence_of(App& app, Snowflake channel, Snowflake user) {
  const store::VoiceFlags flags = voice_call::voice_flags(app, channel, user);
  // Filled by position, so this order has to match that of the fields in Silence.
  return {flags.muted, flags.deafened, flags.server_imposed, flags.self_muted};
}

void tell_incoming_call(const Response& place, std::string_view name) {
  place.describe(WidgetNode::Notice, fmt::format("{}, {}", name, i18n::translate("Incoming Call…")));
}

}
