/*
 * Lays out one row of facts about a watched stream, from the right end to the left.
 * draw_stream_info_bar reads the stream's measured stats once, and each piece takes its right end
 * and returns its left one, so the order of the calls is the order on screen. What room is left
 * then goes to the streamer, whose texts are shortened or dropped first. stream_quality turns
 * measured numbers into the usual names and needs nothing from the interface.
 */
#include "ui/call/tiles/stream_bar.h"

#include <algorithm>
#include <cmath>
#include <span>

#include <fmt/format.h>

#include "calls/golive/stream_previews.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/users.h"
#include "style/fonts.h"
#include "ui/call/call_pieces.h"
#include "ui/call/share_picker.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::call {
namespace {

constexpr int HEIGHTS[] = {360, 480, 720, 1080, 1440, 2160};
constexpr float AVATAR = 22;

// The three pieces at the right are given their right end, and return their left one.
Vec2 paint_live_pill(Painter& painter, Vec2 end, bool is_alone) {
  // The pill is as wide as the translated word plus 5 on each side. Its left corners are square
  // unless it stands alone, because the quality pill then touches it there and brings the round
  // left corners itself.
  const std::string_view text = i18n::translate("LIVE");
  const Rect pill = Rect::anchored(end, {caption_size(painter, text, fonts::bold(11)).x + 10, 20}, RIGHT_CENTER);
  painter.rect(pill, is_alone ? CornerRadii::same(6) : CornerRadii{.ne = 6, .se = 6}, LIVE_RED);
  painter.text(pill.center(), CENTER, text, fonts::bold(11), palette::WHITE);
  return {pill.min.x, end.y};
}

Vec2 draw_quality_pill(Ui& ui, Vec2 end, const StreamQuality& quality) {
  constexpr float PADDING = 7, ICON = 18;
  const FontSpec font = fonts::plain(12);
  // The width is padding, 18 for the icon, text and padding again. The icon's middle is at 13 and
  // the text starts at 25, so an icon of 12 leaves 6 before the text.
  const float width = caption_size(ui.painter(), quality.text, font).x + ICON + 2 * PADDING;
  const Rect pill = Rect::anchored(end, {width, 20}, RIGHT_CENTER);
  ui.painter().rect(pill, {.nw = 6, .sw = 6}, palette::black(170));
  paint_icon(ui.painter(), {pill.min.x + PADDING + 6, end.y}, icons::SCREEN_SHARE, 12, palette::WHITE);
  ui.painter().text({pill.min.x + PADDING + ICON, end.y}, LEFT_CENTER, quality.text, font, palette::WHITE);
  tooltip(ui.interact(pill, Id::of("stream_quality"), Sense::hover()),
          quality.needs_nitro ? "Nitro streaming quality" : "Streaming quality");
  return {pill.min.x, end.y};
}

std::string viewer_names(const store::Store& store, std::span<const Snowflake> viewers) {
  std::string names;
  for (const Snowflake viewer : viewers) {
    const std::string_view name = store::user_display_name(store, viewer);
    // An unknown name becomes "?" and not an empty string, so the list is empty only before the
    // first viewer, and that test can decide about the comma.
    names += fmt::format("{}{}", names.empty() ? "" : ", ", name.empty() ? "?" : name);
  }
  return names;
}

Vec2 draw_viewers(App& app, Ui& ui, const palette::Palette& colours, Vec2 end, std::span<const Snowflake> viewers) {
  constexpr size_t MOST = 4;
  constexpr float STEP = 16;
  // Without viewers the right end comes back unchanged, so the streamer's text gets this room.
  if (viewers.empty()) return end;
  Rect avatar = Rect::anchored(end, {AVATAR, AVATAR}, RIGHT_CENTER);
  // Six viewers give four pictures and "+2". The counter is 26 wide and the pictures move 30 to
  // the left, which leaves a gap of 4.
  if (viewers.size() > MOST) {
    const Rect counter = Rect::anchored(end, {26, AVATAR}, RIGHT_CENTER);
    ui.painter().rect(counter, CornerRadii::same(11), palette::faint(51));
    ui.painter().text(counter.center(), CENTER, fmt::format("+{}", viewers.size() - MOST), fonts::bold(12),
                      colours.header_primary);
    avatar = avatar.moved({-30, 0});
  }
  // Starting at the right end makes the hovered area include the counter too, not only the
  // pictures.
  Rect row{end, end};
  // Runs backwards from the right, so an earlier viewer is painted over the one after him. Steps
  // of 16 with pictures of 22 overlap by 6; the circle below each, 1.5 wider all round, separates
  // them.
  for (size_t i = std::min(viewers.size(), MOST); i-- > 0; avatar = avatar.moved({-STEP, 0})) {
    ui.painter().circle(avatar.center(), 12.5f, colours.bg_tertiary);
    paint_user_avatar(app, ui, avatar, viewers[i]);
    row = row.united(avatar);
  }
  if (const Response response = ui.interact(row, Id::of("stream_viewers"), Sense::hover()); response.hovered())
    tooltip(response, i18n::translate_format("Watching: {names}", {{"names", viewer_names(app.store(), viewers)}}));
  return {row.min.x, end.y};
}

std::string streamer_title(const store::Store& store, const golive::WatchedStream& stream) {
  const auto guild = store::guild_of(store, stream.channel);
  const User* user = store::user(store, stream.streamer);
  // A streamer whose user is not in the store has no username to show, so only the nickname is
  // looked up.
  if (!user) return std::string(store::nickname_for(store, guild, stream.channel, stream.streamer));
  return fmt::format("{} (@{})", store::name_in(store, guild, stream.channel, *user), user->username);
}

void paint_streamer(App& app, Ui& ui, const palette::Palette& colours, Vec2 start, float right,
                    const golive::WatchedStream& stream) {
  constexpr float LEAST_TEXT = 24;
  float x = start.x + AVATAR + 8;
  // With less than 24 left for the title, the picture is left out as well.
  if (right - x < LEAST_TEXT) return;
  paint_user_avatar(app, ui, Rect::anchored(start, {AVATAR, AVATAR}, LEFT_CENTER), stream.streamer);
  const std::string title = streamer_title(app.store(), stream);
  x = paint_line(ui, {x, start.y}, title, fonts::bold(14.5f), colours.header_primary, right - x).max.x + 6;
  const auto activity = golive::activity_line(app, stream.streamer);
  if (activity && right - x >= LEAST_TEXT)
    paint_line(ui, {x, start.y}, activity->sentence, fonts::plain(14), colours.text_muted, right - x);
}

}

StreamQuality stream_quality(uint32_t measured_height, float frames_per_second) {
  int height = int(measured_height), rate = int(std::lround(frames_per_second));
  // The tolerance is 5 percent, and the 4 lets the exact limit in: 684 is 36 away from 720, and
  // 720 < 724 holds. The usual heights are too far apart for a rounded one to match a second time.
  for (const int usual : HEIGHTS)
    if (std::abs(height - usual) * 20 < usual + 4) height = usual;
  for (const auto& usual : FRAME_RATES)
    if (std::abs(rate - int(usual.value)) < 3) rate = int(usual.value);
  // Nitro is judged by the rounded values, so a measured 730 counts as 720 and does not need it. A
  // rate of 0 is left out of the text.
  return {rate ? fmt::format("{}p {}FPS", height, rate) : fmt::format("{}p", height), height > 720 || rate > 30};
}

void draw_stream_info_bar(App& app, Ui& ui, const palette::Palette& colours, const Rect& bar,
                          const golive::WatchedStream& stream) {
  const voice::VideoStats stats = stream.handle ? stream.handle->stats() : voice::VideoStats{};
  // A height of 0 means nothing was measured yet. The same test rounds the "LIVE" pill on both
  // sides and leaves out the quality pill; the two must agree, or the corners do not fit.
  Vec2 end = paint_live_pill(ui.painter(), {bar.max.x - 2, bar.center().y}, stats.height == 0);
  if (stats.height) end = draw_quality_pill(ui, end, stream_quality(stats.height, stats.frames_per_second));
  end = draw_viewers(app, ui, colours, end - Vec2{10, 0}, stream.viewers);
  paint_streamer(app, ui, colours, {bar.min.x, end.y}, end.x - 8, stream);
}

}
