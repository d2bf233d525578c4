/*
 * Draws a sound file as a card with a play button, the time, a seek bar and a mute button. The
 * App's state holds a single player, and a card knows it as its own by comparing addresses; the
 * other cards show an idle bar. An AudioBar is made for each drawing and copies the player's
 * status once, so all its parts show the same moment. Clicks change the player through
 * app.later(), and starting another file replaces it.
 */
#include "ui/chat/cards/audio_card.h"

#include <memory>
#include <string>

#include "app/toasts.h"
#include "media/player/player.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/cards/file_card.h"
#include "ui/embeds/seek_bar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::chat {
namespace {

// The player is null until something is played and again after a failure. The mute setting is kept
// beside it, so it outlasts the player and holds for the next file.
struct SoundFile {
  std::unique_ptr<player::Player> player;
  bool muted = false;
};

// The player, if it plays this file.
player::Player* playing_file(App& app, std::string_view address) {
  const auto& player = app.state<SoundFile>().player;
  return player && player->address() == address ? player.get() : nullptr;
}

void play_file(App& app, const std::string& address) {
  // A second click on the same file pauses or resumes it. For any other file the assignment below
  // destroys the old player, which ends its sound.
  if (player::Player* player = playing_file(app, address)) return player->toggle_play();
  auto& file = app.state<SoundFile>();
  file.player = std::make_unique<player::Player>(app.ctx(), address, player::Kind::Sound);
  file.player->set_muted(file.muted);
}

// Works without a player too; play_file() hands the setting to the next one.
void toggle_file_mute(App& app) {
  auto& file = app.state<SoundFile>();
  file.muted = !file.muted;
  if (file.player) file.player->set_muted(file.muted);
}

// Dropping the player also clears the error from later drawings, which keeps the toast from coming
// up again with every frame. It waits for later() because the bar is still being drawn.
void report_failure(App& app, const player::Status& now) {
  app.later([what = now.error, why = now.cause](App& app) {
    app.state<SoundFile>().player.reset();
    app::toast_error(app, i18n::translate_format(what, {{"e", why}}));
  });
}

// Cuts off fractions and has no hours: 65.9 seconds give 1:05, and 3725 give 62:05.
std::string minutes(player::Seconds time) {
  const auto seconds = int64_t(time.count());
  return fmt::format("{}:{:02}", seconds / 60, seconds % 60);
}

class AudioBar {
 public:
  // The space is taken even if the bar turns out to be out of sight, so the card keeps its height
  // while scrolling. For a file that isn't in the player, now_ keeps its default values.
  AudioBar(App& app, Ui& ui, const std::string& address)
      : app_(app), ui_(ui), address_(address), bar_(ui.allocate({ui.available_width(), 32}).rect) {
    if (const player::Player* player = playing_file(app, address)) now_ = player->status();
  }

  void draw() {
    if (!ui_.is_visible(bar_)) return;
    if (now_.error) report_failure(app_, now_);
    constexpr double STEP = 0.1;  // how often the filling bar is redrawn, in seconds
    // Only a playing sound needs new frames; an idle bar asks for none.
    if (now_.playing) ui_.ctx().request_redraw_after(STEP);
    ui_.painter().rect(bar_, CornerRadii::same(8), palette::black(palette::current().light ? 20 : 102));
    play_button();
    mute_button();
    // The time is painted first, since the seek bar begins where it ends.
    seek_bar(time_text());
  }

 private:
  Response button(const char* name, float center, const char* icon, const char* what) {
    constexpr float SIDE = 28;
    const Rect place = Rect::around({center, bar_.center().y}, {SIDE, SIDE});
    return icon_button_at(ui_, place, ui_.id().with(name, address_), icon,
                          {.glyph = 16, .tooltip = what, .fill = NO_FILL});
  }

  void play_button() {
    // While loading, the icon is empty to make room for the spinner at the same spot.
    const char* icon = now_.loading ? "" : now_.playing ? icons::PAUSE : icons::PLAY;
    const Response button = this->button("audio_play", bar_.min.x + 20, icon, now_.playing ? "Pause" : "Play");
    if (now_.loading) paint_spinner(ui_, Rect::around(button.rect.center(), {16, 16}));
    // The address is copied, as address_ is only a reference into the message.
    if (button.clicked()) app_.later([address = address_](App& app) { play_file(app, address); });
  }

  void mute_button() {
    // The setting is shared, so the button looks the same on each card, playing or not.
    const bool muted = app_.state<SoundFile>().muted;
    const char* icon = muted ? icons::SOUND_OFF : icons::SOUND_ON;
    if (button("audio_vol", bar_.max.x - 20, icon, muted ? "Unmute the Sound" : "Mute the Sound").clicked())
      app_.later(toggle_file_mute);
  }

  // Returns the x at which the text ends.
  float time_text() {
    const std::string text =
        fmt::format("{}/{}", minutes(now_.position), now_.duration ? minutes(*now_.duration) : "-:--");
    // Digits of equal width keep the seek bar's left end still while the time runs.
    const FontSpec font{12, {.kind = FontFamily::Monospace}};
    const Vec2 at{bar_.min.x + 42, bar_.center().y};
    return ui_.painter().text(at, LEFT_CENTER, text, font, palette::current().header_primary).max.x;
  }

  void seek_bar(float text_end) {
    constexpr float GAP = 10, SHORTEST = 20;
    // The mute button reaches from 34 to 6 points before the right edge, so ending at 44 leaves
    // the same gap of 10 as after the time.
    const embeds::SeekBar bar{.id = ui_.id().with("audio_seek", address_),
                              .left = text_end + GAP,
                              .right = bar_.max.x - 44,
                              .middle = bar_.center().y,
                              .track = palette::current().light ? palette::black(51) : Colour{77, 77, 77, 77}};
    // In a narrow card the seek bar is left out and the time remains.
    if (bar.right - bar.left <= SHORTEST) return;
    const auto to = embeds::draw_seek_bar(ui_, bar, now_);
    if (!to) return;
    app_.later([address = address_, to = *to](App& app) {
      // Asked again here, since another file may have taken over the player since the click.
      if (player::Player* player = playing_file(app, address)) player->seek(to);
    });
  }

  App& app_;
  Ui& ui_;
  const std::string& address_;
  const Rect bar_;
  player::Status now_;
};

}

void draw_audio_card(App& app, Ui& ui, const Attachment& file) {
  draw_file_frame(ui, palette::current().bg_secondary, [&](Ui& ui) {
    draw_file_header(ui, file, {icons::AUDIO, 24, 26});
    ui.space(4);
    // The bar lives for this statement only, so its reference to file.url holds.
    AudioBar(app, ui, file.url).draw();
  });
}

}
