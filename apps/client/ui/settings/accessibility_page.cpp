#include <cmath>

#include <fmt/format.h>

#include "app/settings/account_document.h"
#include "local/prefs/appearance.h"
#include "local/prefs/chat.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/widgets/icons.h"

namespace ui::settings {
namespace {

using prefs::AnimateStickers, prefs::RoleColours;

constexpr uint32_t PERCENTS[] = {0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100};
constexpr Choice<RoleColours> ROLE_COLOURS[] = {{RoleColours::Names, "Show role colours in names"},
                                                {RoleColours::Dots, "Show role colours next to names"},
                                                {RoleColours::None, "Don't show role colours"}};
constexpr Choice<AnimateStickers> STICKER_MOTIONS[] = {{AnimateStickers::Always, "Always animate"},
                                                       {AnimateStickers::OnInteraction, "Animate on interaction"},
                                                       {AnimateStickers::Never, "Never animate"}};
constexpr Choice<uint32_t> NOTICE_TIMES[] = {
    {5, "5 seconds"}, {10, "10 seconds"}, {15, "15 seconds"}, {30, "30 seconds"}, {60, "60 seconds"}};
constexpr Choice<int32_t> SPEECH_RATES[] = {
    {-6, "Slowest"}, {-3, "Slower"}, {0, "Normal"}, {3, "Faster"}, {6, "Fastest"}};

void draw_colour(App& app, Ui& ui) {
  auto& appearance = app.state<prefs::Appearance>();
  const float before = std::round(appearance.saturation * 100);
  float percent = before;
  preference_row(app, ui, "Saturation", percent, PERCENTS, [](uint32_t stop) { return fmt::format("{}%", stop); });
  if (percent != before) appearance.saturation = percent / 100;
  preference_row(app, ui, "Apply to role colours", appearance.saturation_custom);
  preference_row(app, ui, "High contrast", appearance.high_contrast, {}, !appearance.contrast_sync);
  preference_row(app, ui, "Use my desktop's contrast setting", appearance.contrast_sync);
}

void draw_names(App& app, Ui& ui) {
  auto& appearance = app.state<prefs::Appearance>();
  if (radio_rows(ui, appearance.role_colors, ROLE_COLOURS)) app.later(prefs::save);
  ui.space(16);
  preference_row(app, ui, "Display name styles", appearance.name_styles,
                 "The fonts and colours that people chose for their names.");
  preference_row(app, ui, "Profile colours", appearance.profile_themes, "Off: profiles follow your theme.");
}

void draw_motion(App& app, Ui& ui) {
  auto& appearance = app.state<prefs::Appearance>();
  preference_row(app, ui, "Reduced motion", appearance.reduced_motion, {}, !appearance.reduced_motion_sync);
  preference_row(app, ui, "Use my desktop's motion setting", appearance.reduced_motion_sync);
  preference_row(app, ui, "Opening animations", appearance.open_animations, "Of menus, popouts and dialogs.");
  account_row(app, ui, "Play GIFs in the picker", "gif_auto_play");
  account_row(app, ui, "Play animated emoji", "animate_emoji");
  auto stickers = app.state<prefs::Chat>().animate_stickers;
  if (select_row(ui, Id::of("animate_stickers"), "Stickers", stickers, STICKER_MOTIONS))
    app.later([stickers](App& app) { app::write_setting(app, "animate_stickers", int(stickers)); });
}

void draw_reading(App& app, Ui& ui) {
  auto& appearance = app.state<prefs::Appearance>();
  auto& chat = app.state<prefs::Chat>();
  preference_row(app, ui, "Underline links", chat.underline_links);
  preference_row(app, ui, "Icons on switches", appearance.switch_icons);
  preference_row(app, ui, "Image descriptions", chat.image_descriptions, "An ALT tag on pictures that have one.");
  preference_row(app, ui, "Plain message box", chat.legacy_chat_input, "Without emoji pictures and typing effects.");
  preference_row(app, ui, "Notices stay for", appearance.toast_seconds, NOTICE_TIMES);
  if (select_row(ui, Id::of("tts_rate"), "Text-to-speech rate", chat.tts_rate, SPEECH_RATES,
                 "Control the speed at which text is read aloud when using Speak Message (right-click a message)."))
    app.later(prefs::save);
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Colour & Contrast",
     draw_colour,
     {"Saturation", "Apply to role colours", "High contrast", "Use my desktop's contrast setting"}},
    {"Names & Profiles", draw_names, {"Show role colours in names", "Display name styles", "Profile colours"}},
    {"Motion",
     draw_motion,
     {"Reduced motion", "Use my desktop's motion setting", "Opening animations", "Play GIFs in the picker",
      "Play animated emoji", "Stickers"}},
    {"Reading & Writing",
     draw_reading,
     {"Underline links", "Icons on switches", "Image descriptions", "Plain message box", "Notices stay for",
      "Text-to-speech rate"}},
};

}

constexpr settings_frame::Page ACCESSIBILITY_PAGE{
    .key = "ACCESSIBILITY", .title = "Accessibility", .icon = icons::SHOW, .sections = SECTIONS};

}
