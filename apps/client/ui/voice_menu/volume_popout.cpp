#include "ui/voice_menu/volume_popout.h"

#include <algorithm>
#include <cmath>

#include "calls/preferences.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/widget_details.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/sliders.h"

namespace ui::voice_menu {
namespace {

constexpr Vec2 CARD{60, 156};
constexpr float LOUDEST = voice::LOUDEST_PERCENT, KEY_STEP = 5;

Slid upright_slider(Ui& ui, const Rect& track, float& percent) {
  const Response strip = ui.interact(track.grown(18, 8), Id::of("stream_volume_slider"), Sense::click_and_drag());
  const float before = percent;
  const int steps = ui.input().count_and_consume(Key::ArrowUp) - ui.input().count_and_consume(Key::ArrowDown);
  percent = std::clamp(percent + KEY_STEP * float(steps), 0.f, LOUDEST);
  if ((strip.down() || strip.dragged() || strip.clicked()) && strip.pointer_pos())
    percent = std::round(LOUDEST * std::clamp((track.max.y - strip.pointer_pos()->y) / track.height(), 0.f, 1.f));
  strip.hand().describe(WidgetNode::Slider, i18n::translate("Stream Volume"), std::to_string(std::lround(percent)));
  add_range(ui.ctx(), strip.id, {percent, 0, LOUDEST, /* step */ 0});

  const float top = track.max.y - track.height() * percent / LOUDEST;
  ui.painter().rect(track, CornerRadii::same(3), palette::faint(51));
  ui.painter().rect({{track.min.x, top}, track.max}, CornerRadii::same(3), palette::current().accent);
  paint_knob(ui.painter(), {track.center().x, top});
  return {percent != before, strip.drag_stopped() || strip.clicked() || steps != 0};
}

}

bool show_stream_volume(App& app, Context& ctx, Snowflake streamer, const Rect& button) {
  Frame frame = frames::popout();
  frame.corners = CornerRadii::same(10);
  const popout::Popout popout{
      .id = "stream_volume", .at = button.center() - Vec2{CARD.x / 2, 32}, .side = popout::Side::Above, .frame = frame};
  return popout::show(ctx, popout, [&](Ui& ui) {
    open_layers::count_as_inside(ui, button);
    const Rect card = ui.allocate(CARD).rect;
    const float middle = card.center().x;
    float percent = stream_percent(app.state<prefs::VoicePrefs>(), streamer);
    const Slid slid = upright_slider(ui, {{middle - 3, card.min.y + 18}, {middle + 3, card.max.y - 38}}, percent);
    ui.painter().text({middle, card.max.y - 16}, CENTER, std::to_string(std::lround(percent)) + "%", fonts::plain(12),
                      palette::current().text_normal);
    if (slid.changed) app.later([=](App& app) { prefs::set_stream_percent(app, streamer, percent); });
    if (slid.released) app.later(prefs::save_voice);
  });
}

}
