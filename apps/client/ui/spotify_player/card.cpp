/*
 * Draws the card from the last known player state in Heard: a head with cover, two lines and
 * openers, and below it a progress bar and buttons while there is a playback. Drawing changes no
 * player state itself. Clicks are queued with app.later and then go through control, which updates
 * Heard and sends the action, so a later frame shows the result. The openers also tell the popouts
 * where their buttons are.
 */
#include "ui/spotify_player/card.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "toolkit/widget_details.h"
#include "ui/connections/platforms.h"
#include "ui/spotify_player/cover.h"
#include "ui/spotify_player/player.h"
#include "ui/spotify_player/popouts.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/tooltips.h"

namespace ui::spotify_player {
namespace {

constexpr char PREVIOUS[] = "\U000F1050", NEXT[] = "\U000F1051", SHUFFLE[] = "\U000F1052", REPEAT[] = "\U000F1053",
               REPEAT_ONE[] = "\U000F1054", DEVICES[] = "\U000F1055", PLAYLISTS[] = "\U000F1056";

// HEAD is the cover with a margin above and below: 8 + 40 + 8.
constexpr float HEAD = 56, MARGIN = 8, COVER = 40, BUTTON = 28;
constexpr float GLYPH = 15, LARGE_GLYPH = 20;

// `id` tells the buttons apart whatever icon they show, so Play and Pause are one widget. `is_on`
// paints the icon green.
struct Control {
  const char *id, *icon, *tooltip;
  Action action;
  bool is_on = false;
  float glyph = GLYPH;
};

void draw_opener(App& app, Ui& ui, Vec2 center, Popout popout, const char* icon, const char* tooltip) {
  const Rect box = Rect::around(center, {BUTTON, BUTTON});
  const IconLook look{.glyph = GLYPH, .tooltip = tooltip, .active = is_open(app, popout)};
  // Needed on every pass while the popout is open: draw_popouts uses up the place and closes a
  // popout that got none. So a popout goes away together with its opener.
  keep_above(app, popout, box);
  if (icon_button_at(ui, box, Id::of("spotify_opener", int(popout)), icon, look).clicked())
    app.later([popout](App& app) { toggle(app, popout); });
}

// Two lines beside the cover, which react to the pointer as one.
Response draw_lines(Ui& ui, const Rect& room, std::string_view title, std::string_view below, Colour below_ink,
                    bool is_link) {
  const Response lines = ui.interact(room, Id::of("spotify_lines"), is_link ? Sense::clicks() : Sense::hover());
  const Colour ink = palette::current().header_primary;
  // paint_line returns where the text went, so the underline is as wide as the title and not as
  // the room.
  const Rect line = paint_line(ui, {room.min.x, room.center().y - 9}, title, fonts::bold(14), ink, room.width());
  paint_line(ui, {room.min.x, room.center().y + 9}, below, fonts::plain(12), below_ink, room.width());
  if (is_link && is_lit(lines))
    ui.painter().segment({line.min.x, line.max.y - 1}, {line.max.x, line.max.y - 1}, {1, ink});
  return lines;
}

// The head without a playback. An error takes the place of "Nothing is playing" and is repeated as
// a tooltip, since the line is limited to the room's width.
void draw_rest(Ui& ui, const Rect& cover, const Rect& room, const Heard& heard) {
  Image{.uri = connections::platform_mark(ui.ctx(), "spotify")}.paint(ui, cover.grown(-4));
  const std::string_view line = heard.error ? std::string_view(*heard.error) : i18n::translate("Nothing is playing");
  const Response lines = draw_lines(ui, room, "Spotify", line, palette::current().text_muted, false);
  if (heard.error) tooltip(lines, *heard.error);
}

// Needs heard.playback to be set. After a failed poll the track stays and the error stands where
// the artists were.
void draw_track(Ui& ui, const Rect& cover, const Rect& room, const Heard& heard) {
  const PlayerState& track = *heard.playback;
  const auto& colours = palette::current();
  paint_cover(ui, cover, track.picture);
  if (track.device)
    tooltip(ui.interact(cover, Id::of("spotify_cover"), Sense::hover()),
            i18n::translate_format("Playing on {device}", {{"device", *track.device}}));
  // value_or makes a temporary string. It lives until draw_lines returns, which is as long as the
  // string views need it.
  const Response lines =
      draw_lines(ui, room, track.title, heard.error.value_or(track.artists),
                 heard.error ? palette::legible(colours.danger) : colours.text_muted, track.link.has_value());
  if (heard.error) tooltip(lines, *heard.error);
  // Without a link the title is plain text: no hand, no button for accessibility, no click.
  if (!track.link) return;
  lines.hand().describe(WidgetNode::Button, track.title);
  if (lines.clicked()) ui.ctx().open_url(*track.link);
}

constexpr double KEY_STEP_MS = 5000;

// Where the user is holding the knob or has released it, in milliseconds.
std::optional<uint64_t> wanted_position(Ui& ui, const Response& bar, uint64_t progress, uint64_t duration) {
  // Works in doubles so that a step back can go below 0 before it is clamped; in uint64_t it would
  // wrap around. Two steps back from 7,000 ms give -3,000, which becomes 0.
  const auto within_track = [&](double ms) { return uint64_t(std::clamp(ms, 0., double(duration))); };
  if (const int steps = bar.has_focus() ? take_sideways_steps(ui.input()) : 0)
    return within_track(double(progress) + steps * KEY_STEP_MS);
  const auto pointer = bar.pointer_pos();
  // The release counts as well as the hold, since it is the release that sends the seek. Empty
  // means that nobody is touching the bar.
  if (!pointer || !(bar.down() || bar.dragged() || bar.clicked() || bar.drag_stopped())) return {};
  // On a bar from x = 100 to 300, a pointer at 150 in a track of 200,000 ms gives 50,000. A
  // pointer dragged past an end is clamped to that end.
  return within_track(double(duration) * (pointer->x - bar.rect.min.x) / bar.rect.width());
}

void draw_progress(App& app, Ui& ui, const Rect& row, const Heard& heard) {
  const auto& colours = palette::current();
  const uint64_t duration = heard.playback->duration_ms, progress = progress_ms(heard, ui.input().time);
  const auto as_text = [](uint64_t ms) { return format::media_duration(double(ms / 1000)); };
  const float y = row.center().y;
  // The width of the duration is kept free on both sides, so the bar doesn't shift as the elapsed
  // time grows.
  const float times =
      ui.painter().text({row.max.x, y}, RIGHT_CENTER, as_text(duration), fonts::plain(11), colours.text_muted).width() +
      10;
  const Rect strip{{row.min.x + times, row.min.y}, {row.max.x - times, row.max.y}};
  const Response bar = ui.interact(strip, Id::of("spotify_progress"), Sense::click_and_drag());
  const auto wanted = wanted_position(ui, bar, progress, duration);
  const bool is_held = bar.down() || bar.dragged();
  // While the knob is held it moves only on screen. The seek is sent once, on release, or at once
  // for an arrow key.
  if (wanted && !is_held) app.later([to = *wanted](App& app) { control(app, {Action::Seek, to}); });

  const uint64_t shown = wanted.value_or(progress);
  bar.hand().describe(WidgetNode::Slider, i18n::translate("Position"), as_text(shown));
  add_range(ui.ctx(), bar.id, {float(shown), 0, float(duration), float(KEY_STEP_MS)});
  ui.painter().text({row.min.x, y}, LEFT_CENTER, as_text(shown), fonts::plain(11), colours.text_muted);
  // A duration of 0 would divide by zero, so the knob then rests at the left end.
  const float knob = strip.min.x + (duration ? strip.width() * float(shown) / float(duration) : 0);
  const bool has_knob = is_held || is_lit(bar);
  ui.painter().rect({{strip.min.x, y - 2}, {strip.max.x, y + 2}}, CornerRadii::same(2), palette::faint(82));
  ui.painter().rect({{strip.min.x, y - 2}, {knob, y + 2}}, CornerRadii::same(2),
                    has_knob ? colours.accent : colours.header_primary);
  if (has_knob) ui.painter().circle({knob, y}, 5, colours.header_primary);
}

// The icon shows the present mode, while the tooltip and action are for the next: off, context,
// track, and off again. An unknown mode counts as off.
Control repeat_control(std::string_view mode) {
  const auto to = [](const char* next) { return Action{.kind = Action::Repeat, .text = next}; };
  if (mode == "track") return {"repeat", REPEAT_ONE, "Don't Repeat", to("off"), true};
  if (mode == "context") return {"repeat", REPEAT, "Repeat One", to("track"), true};
  return {"repeat", REPEAT, "Repeat", to("context")};
}

void draw_controls(App& app, Ui& ui, const Rect& row, const PlayerState& track) {
  const Control controls[] = {
      {"shuffle",
       SHUFFLE,
       track.shuffle ? "Don't Shuffle" : "Shuffle",
       {Action::Shuffle, !track.shuffle},
       track.shuffle},
      {"previous", PREVIOUS, "Previous Track", {Action::Previous}, false, LARGE_GLYPH},
      track.is_playing ? Control{"play", icons::PAUSE, "Pause", {Action::Pause}, false, LARGE_GLYPH}
                       : Control{"play", icons::PLAY, "Play", {Action::Play}, false, LARGE_GLYPH},
      {"next", NEXT, "Next Track", {Action::Next}, false, LARGE_GLYPH},
      repeat_control(track.repeat),
  };
  const Colour green = palette::current().green_text;
  // Five buttons in sevenths of the row: 224 wide gives steps of 32. The lower bound is a button's
  // width, which keeps them from overlapping; the upper one keeps them together in a wide row.
  const float step = std::clamp(row.width() / 7, BUTTON, 36.f);  // in the middle, with room for the volume at one end
  // Two steps left of the middle puts the third button, Play or Pause, in the centre.
  Vec2 center = row.center() - Vec2{2 * step, 0};
  for (const Control& button : controls) {
    IconLook look{.glyph = button.glyph, .tooltip = button.tooltip};
    if (button.is_on) look.ink = Shades{green, green};
    if (icon_button_at(ui, Rect::around(center, {BUTTON, BUTTON}), Id::of("spotify_btn", button.id), button.icon, look)
            .clicked())
      app.later([action = button.action](App& app) { control(app, action); });
    center.x += step;
  }
  if (track.can_set_volume)
    draw_opener(app, ui, {std::max(row.max.x - BUTTON / 2, center.x), center.y}, Popout::Volume,
                track.volume > 0 ? icons::SOUND_ON : icons::SOUND_OFF, "Spotify Volume");
}

}

// One head of 56, or 112 with the progress and buttons. It has to agree with what
// draw_spotify_card draws.
float card_height(App& app) {
  if (!is_enabled(app)) return 0;
  return app.state<Heard>().playback ? 2 * HEAD : HEAD;
}

void draw_spotify_card(App& app, Ui& ui, const Rect& card) {
  const auto& heard = app.state<Heard>();
  const float left = card.min.x + MARGIN, right = card.max.x - MARGIN;
  const Rect cover = Rect::from_size({left, card.min.y + MARGIN}, {COVER, COVER});
  // After an error without a playback neither opener is offered. Devices are offered only when
  // Playlists are too, so the corner is never left empty beside them.
  const bool offers_playlists = heard.playback || !heard.error;
  const bool offers_devices = !heard.playback && !heard.error && !heard.devices.empty();
  // Each opener offered takes a button's width from the text: two of them take 56.
  const Rect room{{cover.max.x + MARGIN, cover.min.y},
                  {right - BUTTON * float(offers_playlists + offers_devices), cover.max.y}};
  (heard.playback ? draw_track : draw_rest)(ui, cover, room, heard);

  const Vec2 corner{right - BUTTON / 2, cover.center().y};
  if (offers_devices) draw_opener(app, ui, corner - Vec2{BUTTON, 0}, Popout::Devices, DEVICES, "Play on a Device");
  if (offers_playlists) draw_opener(app, ui, corner, Popout::Playlists, PLAYLISTS, "Playlists");
  if (!heard.playback) return;
  // The bar takes 16, a gap 4 and the buttons 28, which leaves 8 of the second 56 as the lower
  // margin.
  const float top = card.min.y + HEAD;
  draw_progress(app, ui, {{left, top}, {right, top + 16}}, heard);
  draw_controls(app, ui, {{left, top + 20}, {right, top + 20 + BUTTON}}, *heard.playback);
}

}
