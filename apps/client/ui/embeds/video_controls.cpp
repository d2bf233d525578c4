#include "ui/embeds/video_controls.h"

#include <algorithm>
#include <string>

#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "ui/embeds/inline_video.h"
#include "ui/embeds/player_icons.h"
#include "ui/embeds/seek_bar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::embeds {
namespace {

constexpr float BUTTON = 32, ICON = 24;

void paint_big_play(Painter& painter, Vec2 center, Colour disc) {
  constexpr float RADIUS = 24;
  painter.circle(center, RADIUS, disc);
  paint_play_icon(painter, center, ICON, palette::WHITE);
}

void play_on_click(App& app, const ControlledVideo& video, const char* what = "Play") {
  video.box.hand().describe(WidgetNode::Button, i18n::translate(what));
  if (video.box.clicked()) app.later([address = std::string(video.address)](App& app) { play_video(app, address); });
}

void draw_start_button(App& app, Ui& ui, const ControlledVideo& video) {
  const bool hovered = video.box.hovered();
  const auto white = [](uint8_t alpha) { return Colour{alpha, alpha, alpha, alpha}; };
  paint_big_play(ui.painter(), video.box.rect.center(),
                 video.empty ? white(hovered ? 46 : 31) : palette::black(hovered ? 200 : 153));
  play_on_click(app, video);
}

void draw_error(Ui& ui, const ControlledVideo& video, const std::string& error) {
  const Rect& box = video.box.rect;
  ui.painter().rect(box, CornerRadii::same(video.radius), palette::black(170));
  const FontSpec font = fonts::plain(13);
  ui.painter().text(box.center() - Vec2{0, 10}, CENTER, cut_to_width(ui, error, font, box.width()), font,
                    palette::WHITE);
  if (!video.address.starts_with("http")) return;
  ui.painter().text(box.center() + Vec2{0, 12}, CENTER, i18n::translate("Click to open it in your browser"),
                    fonts::plain(12), {170, 170, 170, 170});
  if (video.box.hand().clicked()) ui.ctx().open_url(std::string(video.address));
}

class ControlBar {
 public:
  ControlBar(App& app, Ui& ui, const ControlledVideo& video, const InlineVideo& state, const player::Status& now)
      : app_(app),
        ui_(ui),
        video_(video),
        state_(state),
        now_(now),
        id_(video.box.id.with("video_ctl")),
        bar_{{video.box.rect.min.x, video.box.rect.max.y - BUTTON}, video.box.rect.max} {}

  bool is_shown() const {
    if (!now_.playing || video_.box.contains_pointer() || video_.box.has_focus()) return true;
    if (const auto seek = ui_.ctx().last_response(id_.with("seek")); seek && seek->dragged()) return true;
    return std::ranges::any_of(std::initializer_list<const char*>{"play", "mute", "full", "seek"},
                               [&](const char* name) { return ui_.ctx().has_focus(id_.with(name)); });
  }

  void draw() {
    ui_.painter().rect(bar_, {.sw = video_.radius, .se = video_.radius}, palette::black(153));
    play_button();
    full_screen_button();
    mute_button();
    seek_bar(time_texts());
  }

 private:
  Response button(const char* name, float left, const char* what) {
    const Response button =
        ui_.interact(Rect::from_size({left, bar_.min.y}, {BUTTON, BUTTON}), id_.with(name), Sense::clicks());
    tooltip(button.hand().describe(WidgetNode::Button, i18n::translate(what)), what);
    return button;
  }

  void play_button() {
    const Response button = this->button("play", bar_.min.x, now_.playing ? "Pause" : "Play");
    (now_.playing ? paint_pause_icon : paint_play_icon)(ui_.painter(), button.rect.center(), ICON, palette::WHITE);
    if (button.clicked()) app_.later([address = std::string(video_.address)](App& app) { play_video(app, address); });
  }

  void full_screen_button() {
    const Response button =
        this->button("full", bar_.max.x - BUTTON, state_.full_screen ? "Exit Full Screen" : "Full Screen");
    paint_full_screen_icon(ui_.painter(), button.rect.center(), ICON, palette::WHITE);
    if (!button.clicked()) return;
    app_.later([](App& app) {
      auto& video = app.state<InlineVideo>();
      video.full_screen = !video.full_screen;
    });
  }

  void mute_button() {
    const Response button = this->button("mute", mute_left(), state_.muted ? "Unmute the Sound" : "Mute the Sound");
    paint_icon(ui_.painter(), button.rect.center(), state_.muted ? icons::SOUND_OFF : icons::SOUND_ON, 18,
               palette::WHITE);
    if (button.clicked()) app_.later(toggle_video_mute);
  }

  float mute_left() const { return bar_.max.x - 2 * BUTTON; }

  // Returns where the times end or, if there is no room for them, where the play button ends.
  float time_texts() {
    const struct {
      std::string text;
      float room_after;
    } TEXTS[] = {{format::media_duration(now_.position.count()), 2},
                 {"/", 2},
                 {now_.duration ? format::media_duration(now_.duration->count()) : "-:--", 4}};
    const FontSpec font = fonts::medium(12);
    float x = bar_.min.x + 44, width = 0;
    for (const auto& [text, room_after] : TEXTS) width += caption_size(ui_.painter(), text, font).x + room_after;
    if (x + width + 8 > mute_left()) return bar_.min.x + BUTTON;
    for (const auto& [text, room_after] : TEXTS)
      x = ui_.painter().text({x, bar_.center().y}, LEFT_CENTER, text, font, palette::WHITE).max.x + room_after;
    return x;
  }

  void seek_bar(float start) {
    constexpr float GAP = 7, SHORTEST = 24;
    const SeekBar bar{.id = id_.with("seek"),
                      .left = start + GAP,
                      .right = mute_left() - GAP,
                      .middle = bar_.center().y,
                      .reach = 9,
                      .track = {61, 61, 62, 77}};
    if (bar.right - bar.left <= SHORTEST) return;
    const auto to = draw_seek_bar(ui_, bar, now_);
    if (!to) return;
    app_.later([address = std::string(video_.address), to = *to](App& app) {
      if (InlineVideo* video = playing_video(app, address)) video->player->seek(to);
    });
  }

  App& app_;
  Ui& ui_;
  const ControlledVideo& video_;
  const InlineVideo& state_;
  const player::Status& now_;
  const Id id_;
  const Rect bar_;
};

}

void draw_video_controls(App& app, Ui& ui, const ControlledVideo& video) {
  const InlineVideo* playing = playing_video(app, video.address);
  if (!playing) return draw_start_button(app, ui, video);
  const player::Status now = playing->player->status();
  if (now.error) return draw_error(ui, video, i18n::translate_format(now.error, {{"e", now.cause}}));
  if (now.playing) ui.ctx().request_redraw_after(1);  // for the times, even if no new picture comes
  if (now.loading) {
    paint_spinner(ui, Rect::around(video.box.rect.center(), {32, 32}), palette::WHITE);
  } else if (!now.playing) {
    paint_big_play(ui.painter(), video.box.rect.center(), video.empty ? Colour{31, 31, 31, 31} : palette::black(153));
    play_on_click(app, video);
  } else {
    play_on_click(app, video, "Pause");
  }
  if (ControlBar bar(app, ui, video, *playing, now); bar.is_shown()) bar.draw();
}

}
