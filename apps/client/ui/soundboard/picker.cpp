/*
 * Keeps and draws the soundboard's popout. It is open exactly while Picker::button holds a value:
 * toggle_picker sets or clears it, and draw_picker clears it when the call is over or the popout
 * doesn't stay. Opening also copies the use counts and asks for the guilds' sounds. Each frame
 * then draws the search field, the volume if wanted, and the sections that match the search.
 */
#include "ui/soundboard/picker.h"

#include <algorithm>
#include <utility>

#include "app/pages.h"
#include "calls/preferences.h"
#include "calls/voice_call.h"
#include "discord/routes/soundboard.h"
#include "local/prefs/voice.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/expression/search_field.h"
#include "ui/soundboard/sections.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/sliders.h"

namespace ui::soundboard {
namespace {

constexpr float WIDTH = 500, MARGIN = 10, INNER_HEIGHT = 460, GAP = 8;

// Closing resets only the button, so the search and the choice to show the volume outlast it.
struct Picker {
  std::optional<Rect> button;  // none: closed
  // The search field takes the focus up to two frames after this one: opened in frame 100, it does
  // so through frame 102.
  uint64_t opened_frame = 0;
  std::string search;  // kept for the next time
  bool shows_volume = false;
  SoundUses uses;  // as it was when the picker opened, so that no sound moves under the pointer
};

void draw_header(Ui& ui, Picker& picker) {
  // The field stops 40 before the row's end. The volume button covers the stretch from 34 to 2
  // before the end, which leaves a gap of 6.
  const Rect row = ui.allocate({ui.available_width(), 36}).rect;
  expression::draw_search_field(ui, {row.min, row.max - Vec2{40, 0}},
                                {.text = picker.search,
                                 .id = "soundboard",
                                 .hint = "Find the perfect sound",
                                 .takes_focus = ui.ctx().frame_nr() <= picker.opened_frame + 2});
  const IconLook look{.glyph = 18,
                      .tooltip = "Soundboard Volume",
                      .active = picker.shows_volume,
                      .fill = Shades{.lit = palette::faint(41)},
                      .radius = 8};
  const Rect button = Rect::around({row.max.x - 18, row.center().y}, {32, 32});
  if (icon_button_at(ui, button, Id::of("soundboard_volume_button"), icons::SOUND_ON, look).clicked())
    picker.shows_volume = !picker.shows_volume;
}

void draw_volume(App& app, Ui& ui) {
  ui.space(6);
  const Rect row = ui.allocate({ui.available_width(), 30}).rect;
  const Rect caption =
      ui.painter().text({row.min.x + 4, row.center().y}, LEFT_CENTER, i18n::translate("Soundboard Volume"),
                        fonts::bold(13), palette::current().text_normal);
  // The track begins 150 into the row, or 16 after the caption if a long translation reaches
  // further. In a row that starts at 0, a caption ending at 120 gives 150 and one ending at 170
  // gives 186.
  const Rect track{{std::max(row.min.x + 150, caption.max.x + 16), row.min.y + 3}, row.max - Vec2{8, 3}};
  // A reference, so the slider changes the preference itself while it is dragged. It is saved only
  // once the slider is released.
  float& volume = app.state<prefs::VoicePrefs>().soundboard_volume;
  if (slider_at(ui, track, Id::of("soundboard_volume"), "Soundboard Volume", volume).released)
    app.later(prefs::save_voice);
}

void draw_sounds(App& app, Ui& ui, const Picker& picker) {
  // The sections hold pointers to these sounds, so the result must live until they are drawn.
  // Until it has loaded, an empty span stands in and the guilds' sounds are listed already.
  const auto defaults = app::load(app, routes::default_sounds());
  const std::vector<Section> listed =
      sections(app, defaults ? std::span(*defaults) : std::span<SoundboardSound>(), picker.uses, picker.search);
  for (const Section& section : listed) draw_section(app, ui, section);
  // The messages below are for an empty list only. A failed load therefore goes unmentioned as
  // long as a guild's sounds are listed.
  if (!listed.empty()) return;
  ui.space(20);
  if (defaults.error)
    not_loaded(ui, defaults);
  else if (defaults)
    no_match(ui, "No sounds found");
  else
    description(ui, "Loading sounds…");
}

}

void toggle_picker(App& app, const Rect& button) {
  auto& picker = app.state<Picker>();
  // Clears the button and learns whether there was one, so a second click only closes.
  if (std::exchange(picker.button, {})) return;
  picker.button = button;
  picker.opened_frame = app.ctx().frame_nr();
  picker.uses = app.state<prefs::VoicePrefs>().sound_uses;
  request_guild_sounds(app);
}

bool is_picker_open(App& app) {
  return app.state<Picker>().button.has_value();
}

void draw_picker(App& app, Context& ctx) {
  auto& picker = app.state<Picker>();
  if (!voice_call::current(app)) picker.button.reset();
  if (!picker.button) return;
  const Rect button = *picker.button;
  const popout::Popout popout{.id = "soundboard_picker",
                              .at = {button.center().x - WIDTH / 2, button.min.y - GAP},
                              .side = popout::Side::Above,
                              .width = WIDTH,
                              .frame = frames::popout(MARGIN)};
  // The larger of the spaces above and below the button, less 36 for gaps and margins. With the
  // button at 400 to 440 on a screen 480 high, that is 364, and the content gets this height
  // instead of 460.
  const float room = std::max(button.min.y, ctx.screen_rect().max.y - button.max.y) - 2 * (GAP + MARGIN);
  const bool stays = popout::show(ctx, popout, [&](Ui& ui) {
    // Clicks on the button are for toggle_picker. If one also counted as outside, the popout would
    // close and the toggle would open it again.
    open_layers::count_as_inside(ui, button);
    ui.spacing() = {};
    ui.set_height(std::min(INNER_HEIGHT, room));
    draw_header(ui, picker);
    if (picker.shows_volume) draw_volume(app, ui);
    ui.space(8);
    ScrollArea{.id = Id::of("soundboard_sounds"), .shrink_y = false}.show(
        ui, [&](Ui& ui) { draw_sounds(app, ui, picker); });
  });
  if (!stays) picker.button.reset();
}

}
