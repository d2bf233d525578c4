#include "ui/settings/appearance/typing_section.h"

#include <array>

#include "local/prefs/applied.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/movement.h"
#include "ui/composer/typing_effects.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/page.h"

namespace ui::settings {
namespace {

using Motion = prefs::TypingAnimation;
using ColourMode = prefs::TypingColour;
using ColourMotion = prefs::TypingColourAnimation;

constexpr Choice<Motion> MOTIONS[] = {{Motion::Off, "Off"},       {Motion::Bounce, "Bounce"}, {Motion::Wave, "Wave"},
                                      {Motion::Ripple, "Ripple"}, {Motion::Shake, "Shake"},   {Motion::Pop, "Pop"},
                                      {Motion::Drop, "Drop"}};
constexpr Choice<ColourMode> COLOUR_MODES[] = {{ColourMode::Theme, "Theme"},
                                               {ColourMode::Solid, "Solid"},
                                               {ColourMode::Gradient, "Gradient"},
                                               {ColourMode::Animated, "Animated"}};
constexpr Choice<ColourMotion> COLOUR_MOTIONS[] = {
    {ColourMotion::Rainbow, "Rainbow"}, {ColourMotion::Flow, "Flowing"}, {ColourMotion::Pulse, "Pulse"}};

// The sample text is typed once by itself, and again whenever another motion is picked.
struct Preview {
  composer::typing_effects::History history;
  std::optional<Motion> motion;
  double began = 0;
};

bool colour_button(Ui& ui, Id id, std::array<uint8_t, 3>& rgb) {
  Colour colour{rgb[0], rgb[1], rgb[2], 255};
  const bool changed = ColourButton{colour, id}.show(ui).changed();
  rgb = {colour.r, colour.g, colour.b};
  return changed;
}

void typing_colour_row(App& app, Ui& ui, prefs::Typing& typing) {
  const bool has_two = typing.typing_color_mode == ColourMode::Gradient;
  setting_row(ui, has_two ? "Colours" : "Colour", {}, [&](Ui& ui) {
    ui.style().interact_size = {56, 32};
    ui.spacing().x = 8;
    if (has_two && colour_button(ui, Id::of("typing_color_b"), typing.typing_color_b)) app.later(prefs::save);
    if (colour_button(ui, Id::of("typing_color_a"), typing.typing_color_a)) app.later(prefs::save);
  });
}

std::string_view first_letters(std::string_view text, double count) {
  const auto begins_letter = [](char byte) { return (byte & 0xC0) != 0x80; };
  size_t end = 0;
  while (end < text.size() && (!begins_letter(text[end]) || --count >= 0)) ++end;
  return text.substr(0, end);
}

void draw_preview(App& app, Ui& ui, const prefs::Typing& typing) {
  constexpr double LETTERS_A_SECOND = 16;
  const Rect box = ui.allocate({ui.available_width(), 52}).rect;
  if (!ui.is_visible(box)) return;
  const double now = ui.input().time;
  auto& preview = settings_frame::state<Preview>(app);
  if (preview.motion != typing.typing_animation) preview = {.motion = typing.typing_animation, .began = now};

  const bool animated = !prefs::applied().reduces_motion();
  const std::string_view sample = i18n::translate("Typing in TalVerno can look like this!");
  const bool types = animated && typing.typing_animation != Motion::Off;
  const std::string_view typed = types ? first_letters(sample, (now - preview.began) * LETTERS_A_SECOND) : sample;
  preview.history.update(typed, now);

  const palette::Palette& colours = palette::current();
  const GalleyRef galley =
      Text(typed).font(fonts::plain(16)).colour(colours.text_normal).layout(ui, box.width() - 32, true);
  ui.painter().rect(box, CornerRadii::same(8), colours.input_bg, {1, colours.border});
  composer::typing_effects::paint(ui.painter(),
                                  {box.min.x + 16, box.center().y - ui.ctx().row_height(fonts::plain(16)) / 2}, galley,
                                  typing, preview.history, colours.text_normal, now, animated);
  if (!animated) return;
  if (typed != sample || composer::typing_effects::moving(typing, preview.history, now))
    ui.ctx().request_redraw();
  else if (typing.typing_color_mode == ColourMode::Animated && is_watched(ui.ctx()))
    ui.ctx().request_redraw_after(1. / 30);
}

}

void draw_typing_section(App& app, Ui& ui) {
  auto& typing = app.state<prefs::Typing>();
  preference_row(app, ui, "Motion", typing.typing_animation, MOTIONS);
  preference_row(app, ui, "Text colour", typing.typing_color_mode, COLOUR_MODES);
  if (typing.typing_color_mode == ColourMode::Animated)
    preference_row(app, ui, "Colour animation", typing.typing_color_anim, COLOUR_MOTIONS);
  else if (typing.typing_color_mode != ColourMode::Theme)
    typing_colour_row(app, ui, typing);
  draw_preview(app, ui, typing);
}

}
