/*
 * Gathers what is known about one person in a call into a CallTile, and paints it. build_call_tile
 * reads the store, the profile, the voice call, the streams and the cameras, and decides which
 * video the tile may show, without fetching a texture. draw_call_tile registers the click area,
 * then paints a visible tile from the bottom up: video, or else a ground with a still picture or
 * avatar, then the marks for speaking and streaming, and the name last. A person who is still
 * being rung gets a faint tile with a pulsing outline.
 */
#include "ui/call/tiles/call_tile.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "app/people/profiles.h"
#include "calls/camera.h"
#include "calls/golive/stream_previews.h"
#include "calls/voice_call.h"
#include "drawcore/paths.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/accent.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/movement.h"
#include "ui/call/tiles/video_focus.h"
#include "ui/call/tiles/video_shapes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/tooltips.h"

namespace ui::call {
namespace {

constexpr float RADIUS = 14;
constexpr float TALL = 130;            // from this height on, a banner or preview replaces the avatar
constexpr Vec2 WATCH_BUTTON{142, 34};  // of a tall tile
constexpr uint32_t DEFAULT_COLOURS[] = {0x3d4f9f, 0x2e7470, 0x6d3f86, 0x8a5130, 0x2f6497, 0x5d6e2e, 0x96405f, 0x4b5470};

// A user missing from the store may still have a nickname in this guild or channel. The
// placeholder is the last resort.
std::string tile_name(const store::Store& store, std::optional<Snowflake> guild, Snowflake channel, Snowflake id) {
  if (const User* user = store::user(store, id)) return std::string(store::name_in(store, guild, channel, *user));
  const std::string_view nickname = store::nickname_for(store, guild, channel, id);
  return std::string(nickname.empty() ? i18n::translate("Loading…") : nickname);
}

// Goes from the most specific to the least: the profile's theme, its accent for this server, its
// general accent, the accent of the bare user, and last a default taken from the id.
uint32_t tile_colour(const UserProfile* profile, const User* user, Snowflake id) {
  if (profile) {
    if (const auto theme = theme_colors(*profile)) return theme->first;
    for (const auto* meta : {&profile->guild_member_profile, &profile->user_profile})
      if (*meta && (*meta)->accent_color) return *(*meta)->accent_color;
  }
  // The shift comes before the mask: bits 22 to 24 of the id pick one of the eight defaults, so a
  // person keeps their colour. An id of 20971520 is 5 << 22 and gives index 5, 0x5d6e2e.
  return user && user->accent_color ? *user->accent_color : DEFAULT_COLOURS[id.value >> 22 & 7];
}

std::string still_banner(const UserProfile& profile) {
  std::string address = banner_url(profile);
  // Asks for the still form of an animated banner. Just the ending changes and what follows it
  // stays: "a.gif?size=600" becomes "a.png?size=600". Other addresses, and an empty one, pass
  // unchanged.
  if (const size_t at = address.find(".gif"); at != std::string::npos) address.replace(at, 4, ".png");
  return address;
}

// A stream is preferred to the camera, unless the viewer above shows it already.
TileVideo video_of(App& app, Snowflake user, bool is_self) {
  if (is_self && own_stream_has_picture(app)) return TileVideo::OwnStream;
  const golive::WatchedStream* stream = golive::find_watched(app, user);
  // Also true when there is neither a stream nor a focused one, hence the test for a stream in the
  // next line. In the grid the viewer doesn't count, and the tile shows the stream itself.
  const bool is_in_viewer = stream == focused_stream(app) && !app.state<golive::Streams>().grid_while_watching;
  // A stream without a picture yet doesn't hide the camera.
  if (stream && !is_in_viewer && has_picture(*stream)) return TileVideo::WatchedStream;
  return camera::has_video(app, user) ? TileVideo::Camera : TileVideo::None;
}

// Called while painting, with the tile's size for the camera. Without a texture, paint_tile falls
// back to the still pictures.
std::optional<Texture> texture_of(App& app, const CallTile& tile, Vec2 box) {
  switch (tile.video) {
  case TileVideo::Camera:
    return camera::user_video_texture(app, tile.user, box);
  case TileVideo::OwnStream:
    return golive::own_texture(app);
  case TileVideo::WatchedStream:
    return golive::watched_texture(app, tile.user);
  case TileVideo::None:
    break;
  }
  return std::nullopt;
}

std::optional<std::string> stream_preview_of(App& app, const CallTile& tile) {
  // A watched stream isn't live in the sense of CallTile, so this leaves the streams of others
  // that the user could still open.
  if (!tile.live || tile.is_self) return std::nullopt;
  const auto guild = store::guild_of(app.store(), tile.channel);
  return golive::stream_preview_url(app, golive::stream_key(guild, tile.channel, tile.user));
}

void paint_ground(Ui& ui, const Rect& rect, const CallTile& tile) {
  if (tile.banner.empty())
    return ui.painter().rect(rect, CornerRadii::same(RADIUS), {35, 32, 30, 255}, {1, {14, 14, 14, 14}});
  std::vector<Vec2> outline;
  drawcore::tessellator::rounded_rect_path(outline, rect, CornerRadii::same(RADIUS));
  ui.painter().mesh(smooth_shape(ui, rect.center(), outline, [&](Vec2 pos) {
    // The share of black grows downwards, from 0.32 at the top edge to 0.62 at the bottom; halfway
    // it is 0.47. This ground is also what shows until the banner has loaded.
    const float darkness = std::lerp(0.32f, 0.62f, (pos.y - rect.min.y) / rect.height());
    return drawcore::Vertex{.pos = pos, .colour = colour_math::mix(tile.colour, palette::black(255), darkness)};
  }));
}

// Paints the stream's preview, or else the banner. False: there is none, or it isn't loaded yet.
bool paint_still_picture(App& app, Ui& ui, const Rect& rect, const CallTile& tile) {
  const auto preview = stream_preview_of(app, tile);
  // The preview has precedence even before it is loaded: the banner doesn't stand in for it, and
  // the caller paints the avatar meanwhile.
  const std::string& address = preview ? *preview : tile.banner;
  if (address.empty() || !paint_image_fit(ui, rect, address, CornerRadii::same(RADIUS))) return false;
  ui.painter().rect(rect, CornerRadii::same(RADIUS), palette::black(preview ? 95 : 120));
  return true;
}

bool has_tall_watch_button(const Rect& rect, const CallTile& tile) {
  return tile.live && !tile.is_self && rect.height() >= TALL;
}

// Shared by the button and the avatar, which has to end above it. In a tile 200 high whose top is
// at 0, the button starts at 100 + 48 - 17 = 131.
float watch_button_top(const Rect& rect) {
  return rect.center().y + 0.24f * rect.height() - WATCH_BUTTON.y / 2;
}

void paint_tile_avatar(App& app, Ui& ui, const Rect& rect, const CallTile& tile, float speaking) {
  constexpr float RING = 3, GAP = 6;
  // A share of the tile's smaller side, with the height counted 1.6 times so that wide tiles
  // aren't held back too much. A tile of 320 by 180 gets 0.22 * 288, about 63.
  const float wished = std::clamp(0.22f * std::min(rect.width(), 1.6f * rect.height()), 40.f, 112.f);
  // Comes after the clamp, since its minimum of 40 would be too much for low tiles: one 60 high
  // gets 30.
  const float side = std::min(wished, rect.height() / 2);
  Vec2 center = rect.center() - Vec2{0, 0.03f * rect.height()};
  // Moves the avatar up if its ring would come closer than GAP to the button. At 320 by 180 the
  // centre goes from 84.6 to about 75.5, as the button starts at 116.2.
  if (has_tall_watch_button(rect, tile)) center.y = std::min(center.y, watch_button_top(rect) - GAP - RING - side / 2);
  if (speaking > 0) ui.painter().circle(center, side / 2 + 4 + 6 * speaking, palette::GREEN.scaled(0.16f * speaking));
  ui.painter().circle(center, side / 2 + RING, palette::black(70));
  paint_user_avatar(app, ui, Rect::around(center, {side, side}), tile.user);
  // Painted after the avatar, so that the ring isn't covered by it; the halo and the dark disc
  // belong beneath.
  if (speaking > 0) ui.painter().circle(center, side / 2 + RING, {}, {3, palette::GREEN.scaled(speaking)});
}

// Only painted: the whole tile takes the click.
void paint_watch_button(Ui& ui, const Rect& rect, bool lit) {
  constexpr Shades FILL{palette::ACCENT, {212, 94, 40, 255}};
  const bool is_tall = rect.height() >= TALL;
  // Low tiles show the button only under the pointer, since it would cover the avatar in their
  // middle.
  if (!is_tall && !lit) return;
  const Caption caption = is_tall ? "Watch Stream" : "Watch";
  const Vec2 center{rect.center().x, is_tall ? watch_button_top(rect) + WATCH_BUTTON.y / 2 : rect.center().y};
  const Vec2 size = button_size(ui, caption, is_tall ? WATCH_BUTTON : Vec2{84, 26}, 8);
  ui.painter().rect(Rect::around(center, size), CornerRadii::same(8), FILL.when(lit));
  ui.painter().text(center, CENTER, caption.shown(), fonts::bold(is_tall ? 13 : 12), palette::WHITE);
}

void paint_name_plate(Ui& ui, const Rect& rect, const CallTile& tile) {
  const FontSpec font = fonts::plain(13);
  const char* icon = tile.silence.icon();
  // Lead is the space before the name, wider with an icon. The 30 are the margins left and right
  // of the plate and the padding behind the name, 10 each. In a tile 200 wide with an icon, the
  // name gets 140 and the plate at most 180.
  const float lead = icon ? 30 : 10, room = rect.width() - 30 - lead;
  const Rect plate = Rect::from_size({rect.min.x + 10, rect.max.y - 34},
                                     {lead + std::min(text_width(ui, tile.name, font), room) + 10, 24});
  ui.painter().rect(plate, CornerRadii::same(8), palette::black(150));
  if (icon)
    paint_icon(ui.painter(), {plate.min.x + 17, plate.center().y}, icon, 13,
               tile.silence.by_server ? palette::current().danger : Colour{255, 107, 110, 255});
  paint_line(ui, {plate.min.x + lead, plate.center().y}, tile.name, font, palette::WHITE, room);
}

void paint_refusal(Ui& ui, const Rect& rect) {
  paint_fitted_caption(ui, {rect.center().x, rect.min.y + 20}, CENTER, i18n::translate("Video too large to show"),
                       fonts::bold(12), palette::WHITE, rect.width() - 24);
}

void paint_tile(App& app, Ui& ui, const Rect& rect, const CallTile& tile, bool lit) {
  Painter& painter = ui.painter();
  // Asked for before the branches, since both the avatar's ring and the tile's border take their
  // strength from it. The id contains the user, not the place, so tiles may change places.
  const float speaking = speaking_strength(ui.ctx(), Id::of("call_speaking", tile.user), tile.speaking, 0.16);
  if (const auto video = texture_of(app, tile, rect.size())) {
    // Black for whatever part of the tile the video leaves uncovered.
    painter.rect(rect, CornerRadii::same(RADIUS), palette::black(255));
    paint_video(painter, rect, *video, RADIUS);
    if (tile.video == TileVideo::Camera && camera::is_frozen(app, tile.user)) paint_frozen_notice(ui, rect, RADIUS);
  } else {
    paint_ground(ui, rect, tile);
    const bool has_still = paint_still_picture(app, ui, rect, tile);
    if (lit) painter.rect(rect, CornerRadii::same(RADIUS), {10, 10, 10, 10});
    // A still picture replaces the avatar in tall tiles alone. While it is loading, or in a low
    // tile, the avatar is needed to tell who this is.
    if (!has_still || rect.height() < TALL) paint_tile_avatar(app, ui, rect, tile, speaking);
    // Left out on a live tile, whose badge sits at the same height.
    if (!tile.live && camera::is_too_large(app, tile.user)) paint_refusal(ui, rect);
  }
  // Moved inwards by the line's width, with the radius reduced as much, so the curves run parallel
  // to the tile's corners.
  if (speaking > 0)
    painter.rect(rect.grown(-3), CornerRadii::same(RADIUS - 3), {}, {3, palette::GREEN.scaled(speaking)});
  if (tile.live) paint_live_badge(painter, rect.min + Vec2{12, 20});
  if (tile.live && !tile.is_self) paint_watch_button(ui, rect, lit);
  paint_name_plate(ui, rect, tile);
}

// Growth runs from 0 to 1 and enlarges the tile's rectangle by up to 2.5 percent about its centre:
// 200 by 100 becomes 205 by 102.5, before the fixed margin of 1.5 on each side.
drawcore::Shape outline(const Rect& rect, float growth, float strength) {
  return {drawcore::shape::RectangleSpec{
      .rect = Rect::around(rect.center(), rect.size() * (1 + 0.025f * growth)).grown(1.5f),
      .corners = CornerRadii::same(RADIUS + 1.5f),
      .line = {3, palette::WHITE.scaled(strength)}}};
}

// Two pulses and a rest, like a telephone.
Pose ringing_outline_at(double time, const Rect& rect) {
  constexpr double PERIOD = 2.5, STEP = 1 / 30.;
  constexpr float FULL = 0.1156f, SECOND = 0.3903f, REST = 0.6648f;  // moments, as shares of the period
  const auto phase = float(std::fmod(time / PERIOD, 1));
  // During the rest there is nothing to paint, so the next pose is due when the period ends: at
  // phase 0.8 that is in 0.2 * 2.5 = 0.5 seconds.
  if (phase > REST) return {{}, double(1 - phase) * PERIOD};
  const float growth = phase < SECOND ? phase / SECOND : (phase - SECOND) / (REST - SECOND);
  // The first pulse brightens up to FULL and fades until SECOND; the second starts at full
  // strength and fades as it grows. At 1.25 seconds the phase is 0.5, growth is 0.1097 / 0.2745,
  // about 0.4, and strength 0.6.
  const float strength = phase < FULL ? phase / FULL : phase < SECOND ? (SECOND - phase) / (SECOND - FULL) : 1 - growth;
  return {outline(rect, growth, strength), STEP};
}

void paint_ringing_outline(Ui& ui, const Rect& rect) {
  // With reduced motion the outline stands still at full strength, so ringing can still be told
  // from being in the call.
  if (prefs::applied().reduces_motion()) return (void)ui.painter().add(outline(rect, 0, 1));
  // The rectangle is captured by value, so the closure doesn't depend on the caller's reference.
  paint_moving(ui.ctx(), ui.painter(), Pace::Smooth, [rect](double time) { return ringing_outline_at(time, rect); });
}

}

CallTile build_call_tile(App& app, Snowflake channel, Snowflake user, bool is_ringing) {
  const store::Store& store = app.store();
  const auto guild = store::guild_of(store, channel);
  const UserProfile* profile = app::find_profile(app, user, guild);
  CallTile tile{.user = user,
                .channel = channel,
                .name = tile_name(store, guild, channel, user),
                .banner = profile ? still_banner(*profile) : "",
                .colour = colour_math::from_rgb(tile_colour(profile, store::user(store, user), user)),
                .silence = silence_of(app, channel, user),
                .is_self = store::is_me(store, user),
                .ringing = is_ringing};
  // Someone being rung has no voice state worth showing yet: live, speaking and video keep their
  // defaults.
  if (is_ringing) return tile;
  // The server's flag is all there is to go by for a call the user isn't in. Inside the call it is
  // refined below, once watched is known.
  tile.live = store::voice_state_flags(store, channel, user).streaming;
  if (!voice_call::is_in(app, channel)) return tile;
  tile.speaking = voice_call::is_speaking(app, user);
  tile.watched = golive::find_watched(app, user);
  // One's own tile follows the local stream rather than the server's flag. For others, watching
  // takes away the badge and the button, as there is nothing left to offer.
  tile.live = tile.is_self ? app.state<golive::Streams>().own.has_value() : tile.live && !tile.watched;
  tile.video = video_of(app, user, tile.is_self);
  return tile;
}

Response draw_call_tile(App& app, Ui& ui, const Rect& rect, const CallTile& tile) {
  // Comes before the test for visibility, so a tile scrolled out of view still has its response
  // and its description. The id is built from the user, and tests find the tile by it.
  const Response response = ui.interact(rect, Id::of("call_tile", tile.user), Sense::clicks());
  tooltip(response, tile.name).hand().describe(WidgetNode::Button, tile.name);
  if (!ui.is_visible(rect)) return response;
  if (!tile.ringing) {
    paint_tile(app, ui, rect, tile, is_lit(response));
    return response;
  }
  // The child's opacity applies to the tile and its outline together.
  ui.child({.rect = rect, .opacity = 0.3f}, [&](Ui& ui) {
    paint_tile(app, ui, rect, tile, is_lit(response));
    paint_ringing_outline(ui, rect);
  });
  return response;
}

}
