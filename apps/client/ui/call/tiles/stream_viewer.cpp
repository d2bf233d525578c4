/*
 * Shows one large picture above a strip for the tiles: the focused stream of this channel, or else
 * the spotlighted video. draw_large_picture tries both in that order, and each returns the strip
 * if it drew, or the area unchanged if it did not. Both share the split, the black screen and the
 * double click for full screen. Clicks are handed to app.later with copied ids, so the actions do
 * not hold on to the stream or user looked up for this frame.
 */
#include "ui/call/tiles/stream_viewer.h"

#include <algorithm>
#include <string>
#include <vector>

#include <fmt/format.h>

#include "calls/camera.h"
#include "calls/voice_call.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/users.h"
#include "style/fonts.h"
#include "text/format/number_texts.h"
#include "ui/call/call_pieces.h"
#include "ui/call/tiles/full_screen.h"
#include "ui/call/tiles/video_focus.h"
#include "ui/call/tiles/video_shapes.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::call {
namespace {

constexpr float ROOMY = 320;  // a narrower viewer has smaller texts and no statistics

// The two parts of the area, with a gap of 12 between them.
struct Stage {
  Rect picture, strip;
};

Stage divide(const Rect& area) {
  // The strip takes 24 percent of the height but at most 118. A height of 400 gives a strip of 96
  // and a picture of 292; a height of 800 gives 118 and 670.
  const float top_of_strip = area.max.y - std::min(0.24f * area.height(), 118.f);
  return {{area.min, {area.max.x, top_of_strip - 12}}, {{area.min.x, top_of_strip}, area.max}};
}

std::string_view participant_name(const store::Store& store, Snowflake channel, Snowflake id) {
  const User* user = store::user(store, id);
  // The empty name of an unknown user makes paint_name_pill paint nothing.
  return user ? store::name_in(store, store::guild_of(store, channel), channel, *user) : "";
}

Response draw_screen(Ui& ui, const Rect& rect, Id id, const char* name, const std::optional<Texture>& video) {
  // The black box fills what the video leaves free around it, and is there without a video too, so
  // the clicks and the menu work while one waits.
  ui.painter().rect(rect, CornerRadii::same(12), palette::black(255));
  if (video) paint_video(ui.painter(), rect, *video, 8);
  return ui.interact(rect, id, Sense::clicks()).describe(WidgetNode::Image, i18n::translate(name));
}

// By a double click or by the keyboard, since a narrow control bar has no button for full screen.
bool asks_for_full_screen(const Response& screen) {
  // A click that did not come from within the rectangle is taken for the keyboard's. A single
  // click of the pointer therefore does nothing.
  return screen.double_clicked() || (screen.clicked() && !screen.clicked_within());
}

void paint_waiting_notice(Ui& ui, const Rect& rect, bool is_connected, Colour colour) {
  const bool is_roomy = rect.width() >= ROOMY;
  const float icon = is_roomy ? 30 : 20, text = is_roomy ? 14 : 12;
  paint_icon(ui.painter(), rect.center() - Vec2{0, icon / 2}, icons::SCREEN_SHARE, icon, colour);
  ui.painter().text(rect.center() + Vec2{0, 1.6f * text}, CENTER,
                    i18n::translate(is_connected ? "Waiting for the first frame…" : "Connecting to the stream…"),
                    fonts::plain(text), colour);
  // Asks for another frame itself, so that the notice can give way to the picture even when no
  // input arrives.
  ui.ctx().request_redraw_after(1);
}

// The label is an untranslated literal, translated when it is painted; the value is shown as it
// is.
struct Statistic {
  const char* label;
  std::string value;
};

std::vector<Statistic> statistics_of(const golive::WatchedStream& stream, Vec2 last_picture) {
  const voice::VideoStats stats = stream.handle ? stream.handle->stats() : voice::VideoStats{};
  // Until a width is measured, the size of the picture on the screen stands in for it.
  const Vec2 size = stats.width ? Vec2{float(stats.width), float(stats.height)} : last_picture;
  std::vector<Statistic> rows{
      {"Video Codec:", stats.codec.empty() ? "H264" : stats.codec},
      {"Resolution:", fmt::format("{} x {}", size.x, size.y)},
      {"FPS:", stats.frames_per_second > 0 ? fmt::format("{:.0f}", stats.frames_per_second) : "–"}};
  // Bitrate and decoder have rows only when they are known, so there are three to five rows. 2500
  // kilobits are shown as 2.5 Mbps.
  if (stats.kilobits_per_second)
    rows.push_back({"Bitrate:", format::decimal(stats.kilobits_per_second / 1000.) + " Mbps"});
  if (!stats.backend.empty()) rows.push_back({"Decoder:", stats.backend});
  return rows;
}

void paint_statistics(Ui& ui, Vec2 corner, const std::vector<Statistic>& rows) {
  constexpr float WIDTH = 210, ROW = 19;
  Painter& painter = ui.painter();
  // One row more than the statistics, for the heading: five of them make 6 * 19 + 12 = 126. Values
  // end at 200 of 210, which leaves the same margin of 10 as on the left.
  painter.rect(Rect::from_size(corner, {WIDTH, float(rows.size() + 1) * ROW + 12}), CornerRadii::same(8),
               palette::black(185));
  Vec2 left = corner + Vec2{10, 8};
  painter.text(left, LEFT_TOP, i18n::translate("Stream Info"), fonts::bold(13), palette::WHITE);
  for (const Statistic& row : rows) {
    left.y += ROW;
    painter.text(left, LEFT_TOP, i18n::translate(row.label), fonts::plain(12.5f), {200, 200, 200, 200});
    painter.text(left + Vec2{WIDTH - 20, 0}, RIGHT_TOP, row.value, fonts::bold(13), palette::WHITE);
  }
  // Keeps the numbers moving while the pointer rests.
  ui.ctx().request_redraw_after(0.5);
}

// Stops watching this stream; the control bar's button stops all of them.
void draw_stop_button(App& app, Ui& ui, const Response& screen, Snowflake streamer) {
  const Id id = screen.id.with("stop");
  // The button's own focus counts too. Otherwise it would vanish as soon as the keyboard moved
  // from the picture to it.
  if (!screen.contains_pointer() && !screen.has_focus() && !ui.ctx().has_focus(id)) return;
  const Rect rect = Rect::from_size({screen.rect.max.x - 36, screen.rect.min.y + 8}, {28, 28});
  const IconLook look{.glyph = 12,
                      .tooltip = "Stop Watching",
                      .fill = Shades{palette::black(170), LIVE_RED},
                      .ink = WHITE_INK,
                      .radius = 8};
  if (close_button_at(ui, rect, id, look).clicked()) app.later([=](App& app) { golive::stop_watching(app, streamer); });
}

Rect draw_stream_viewer(App& app, Ui& ui, const palette::Palette& colours, const Rect& area, Snowflake channel) {
  const auto& streams = app.state<golive::Streams>();
  const golive::WatchedStream* stream = focused_stream_in(app, channel);
  // With grid_while_watching set, the stream gives up its large place though it is still watched,
  // which leaves the area to the spotlight or the tiles.
  if (!stream || streams.grid_while_watching) return area;
  // Copied out of the stream, so that the later actions capture an id and not a pointer into the
  // list of watched streams.
  const Snowflake streamer = stream->streamer;
  const auto [rect, strip] = divide(area);
  const auto video = golive::watched_texture(app, streamer);
  const Response screen = draw_screen(ui, rect, Id::of("watch_video", streamer), "Watched stream", video);
  if (!video)
    paint_waiting_notice(ui, rect, stream->live, colours.text_muted);
  else if ((screen.contains_pointer() || screen.has_focus()) && rect.width() >= ROOMY)
    paint_statistics(ui, rect.min + Vec2{12, 12}, statistics_of(*stream, video->size));
  // Name and stop button matter only when there are several streams to tell apart.
  if (streams.watched.size() > 1) {
    paint_name_pill(ui, rect, participant_name(app.store(), channel, streamer));
    draw_stop_button(app, ui, screen, streamer);
  }

  // A menu opened without the pointer over the picture appears at its middle.
  const Vec2 at = screen.pointer_pos().value_or(rect.center());
  if (asks_for_full_screen(screen)) app.later([=](App& app) { golive::toggle_full_screen(app, streamer); });
  if (screen.secondary_clicked()) app.later([=](App& app) { voice_menu::open_stream(app, streamer, at); });
  return strip;
}

Rect draw_spotlight(App& app, Ui& ui, const Rect& area, Snowflake channel) {
  const auto user = spotlighted_user(app);
  if (!user) return area;
  const auto [rect, strip] = divide(area);
  const Response screen = draw_screen(ui, rect, Id::of("call_spotlight"), "Video in the spotlight",
                                      spotlight_texture(app, *user, rect.size()));
  // The veil has the radius 12 of the screen below it. The name comes after it and so stays
  // bright.
  if (camera::is_frozen(app, *user)) paint_frozen_notice(ui, rect, 12);
  paint_name_pill(ui, rect, participant_name(app.store(), channel, *user));

  const Vec2 at = screen.pointer_pos().value_or(rect.center());
  if (asks_for_full_screen(screen)) app.later(toggle_spotlight_full_screen);
  if (screen.secondary_clicked()) app.later([=](App& app) { voice_menu::open_participant(app, *user, channel, at); });
  return strip;
}

}

Rect draw_large_picture(App& app, Ui& ui, const palette::Palette& colours, const Rect& area, Snowflake channel) {
  if (!voice_call::is_in(app, channel)) return area;
  const Rect rest = draw_stream_viewer(app, ui, colours, area, channel);
  // An unchanged area is the sign that no stream was drawn, and only then does the spotlight get
  // its turn.
  return rest == area ? draw_spotlight(app, ui, area, channel) : rest;
}

}
