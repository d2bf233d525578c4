#include <fmt/format.h>

#include "app/settings/spoiler_mode.h"
#include "app/settings/theme.h"
#include "app/settings/user_settings.h"
#include "local/prefs/appearance.h"
#include "local/prefs/chat.h"
#include "store/store.h"
#include "ui/settings/appearance/theme_swatches.h"
#include "ui/settings/appearance/typing_section.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/widgets/icons.h"

namespace ui::settings {
namespace {

using app::SpoilerMode, prefs::Density;

constexpr Choice<Density> DENSITIES[] = {
    {Density::Compact, "Compact"}, {Density::Default, "Default"}, {Density::Spacious, "Spacious"}};
constexpr Choice<SpoilerMode> SPOILER_MODES[] = {{SpoilerMode::OnClick, "On click"},
                                                 {SpoilerMode::IfModerator, "On servers I moderate"},
                                                 {SpoilerMode::Always, "Always"}};
constexpr uint32_t TEXT_SIZES[] = {12, 14, 15, 16, 18, 20, 24};
constexpr uint32_t GROUP_SPACINGS[] = {0, 4, 8, 16, 24};

std::string pixels(uint32_t count) {
  return fmt::format("{}px", count);
}

std::vector<Choice<float>> zoom_choices() {
  std::vector<Choice<float>> choices;
  for (const float zoom : prefs::ZOOM_STEPS) choices.push_back({zoom, fmt::format("{:.0f}%", zoom * 100)});
  return choices;
}

void draw_themes(App& app, Ui& ui) {
  auto& appearance = app.state<prefs::Appearance>();
  if (const char* picked = theme_swatches(ui, app::base_theme(app)))
    app.later([picked](App& app) { app::pick_base_theme(app, picked); });
  ui.space(20);
  preference_row(app, ui, "Follow the desktop", appearance.theme_follow_device,
                 "Light or dark, to match your desktop.");
  preference_row(app, ui, "Save the theme to my account", appearance.sync_theme, "Your other devices get it, too.");
}

void draw_colour_themes(App& app, Ui& ui) {
  if (colour_theme_swatches(ui, app.state<prefs::Appearance>().theme_color, app::account_gradient(app)))
    app.later(prefs::save);
}

void draw_layout(App& app, Ui& ui) {
  auto& appearance = app.state<prefs::Appearance>();
  preference_row(app, ui, "Zoom", appearance.zoom, zoom_choices());
  preference_row(app, ui, "Density", appearance.ui_density, DENSITIES);
  if (bool shown = app.store()->show_favourites;
      toggle_row(ui, "Show Favourites server", shown, "It shows once you have a favourite channel."))
    app.later([shown](App& app) { app::show_favourites(app, shown); });
}

void draw_messages(App& app, Ui& ui) {
  auto& chat = app.state<prefs::Chat>();
  preference_row(app, ui, "Compact messages", chat.compact, "Name and text share a line.");
  preference_row(app, ui, "Avatars in compact messages", chat.compact_avatars, {}, chat.compact);
  preference_row(app, ui, "Text size", chat.chat_font_size, TEXT_SIZES, pixels);
  preference_row(app, ui, "Space between groups", chat.group_spacing, GROUP_SPACINGS, pixels);
  account_row(app, ui, "Show embeds", "render_embeds", "Previews of the links in messages.");
  account_row(app, ui, "Show reactions", "render_reactions");
  if (auto mode = app.state<SpoilerMode>();
      select_row(ui, Id::of("spoiler_mode"), "Show spoilers", mode, SPOILER_MODES))
    app.later([mode](App& app) { app::set_spoiler_mode(app, mode); });
}

void draw_message_box(App& app, Ui& ui) {
  auto& chat = app.state<prefs::Chat>();
  preference_row(app, ui, "Send button", chat.send_button);
  preference_row(app, ui, "Check spelling", chat.spellcheck);
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Default Themes", draw_themes, {"Light", "Dark", "Follow the desktop", "Save the theme to my account"}},
    {"Colour Themes", draw_colour_themes},
    {"Layout", draw_layout, {"Zoom", "Density", "Show Favourites server"}},
    {"Messages",
     draw_messages,
     {"Compact messages", "Avatars in compact messages", "Text size", "Space between groups", "Show embeds",
      "Show reactions", "Show spoilers"}},
    {"Message Box", draw_message_box, {"Send button", "Check spelling"}},
    {"Typing Effects", draw_typing_section, {"Motion", "Text colour"}},
};

}

constexpr settings_frame::Page APPEARANCE_PAGE{
    .key = "APPEARANCE", .title = "Appearance", .icon = icons::PALETTE, .sections = SECTIONS};

}
