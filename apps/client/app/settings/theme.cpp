/*
 * Works out the one palette that is shown, from the base theme, a CSS theme or gradient, the
 * saturation and the contrast, and hands it to the toolkit only if it differs from the current
 * one. The base theme's name lives in the plugin host's configuration. A pick made here, news from
 * the account and the desktop's preference all write it there, and the palette must be applied
 * afterwards: the first two leave that to prefs::save, the last calls apply_theme itself.
 */
#include "app/settings/theme.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <vector>

#include "app/account/session.h"
#include "app/app.h"
#include "app/settings/account_document.h"
#include "app/settings/css_theme.h"
#include "app/settings/plugins.h"
#include "app/settings/preferences.h"
#include "base/files.h"
#include "local/data_folders.h"
#include "local/prefs/appearance.h"
#include "local/prefs/applied.h"
#include "platform/desktop_look.h"
#include "style/gradients.h"
#include "style/legible.h"
#include "style/toolkit_style.h"
#include "toolkit/context.h"

namespace app {
namespace {

using palette::Palette;

constexpr std::string_view DARK = "dark", LIGHT = "light";

// Whether the desktop asked for high contrast in the last frame.
struct DesktopContrast {
  bool is_high = false;
  static constexpr auto lives = Lives::Program;
};

void set_base_theme(App& app, std::string_view name) {
  plugin_host(app).theme.base = name;
  save_plugin_config(plugin_host(app));
}

struct ThemeName {
  std::string_view here, at_the_service;
};
constexpr ThemeName THEME_NAMES[]{{LIGHT, "light"}, {"ash", "darker"}, {DARK, "dark"}, {"onyx", "midnight"}};

// Remembers the account's theme as this machine last heard of it, to notice when another device picks one. Empty after
// a pick made here, until the service has confirmed it: a service with only one dark theme calls them all "dark".
std::filesystem::path heard_theme_file(App& app) {
  const auto& account = app.state<Session>().account;
  const auto folder = app.store()->me && account ? data_folders::of_account(*account) : std::filesystem::path();
  return folder.empty() ? folder : folder / "theme";
}

void save_to_account(App& app, std::string_view theme) {
  const auto name = std::ranges::find(THEME_NAMES, theme, &ThemeName::here);
  if (name == std::end(THEME_NAMES)) return;
  // Emptied before the write, so that hear_account_theme can tell the service's echo of this pick
  // from another device's choice.
  files::replace(heard_theme_file(app), "");
  write_setting(app, "theme", name->at_the_service);
}

std::vector<uint32_t> valid_colours(const std::vector<std::string>& texts) {
  std::vector<uint32_t> colours;
  for (std::string_view text : texts) {
    // "#ff8800" becomes 0xff8800. "nonsense" fails at its first letter, "ff88zz" stops before its
    // end, and more than eight digits overflow: each of these is dropped. The min keeps a text
    // that is empty or only "#" from cutting past its end.
    text.remove_prefix(std::min(text.find_first_not_of('#'), text.size()));
    uint32_t colour = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), colour, 16);
    if (read.ec == std::errc{} && read.ptr == text.data() + text.size()) colours.push_back(colour);
  }
  return colours;
}

// A choice made here wins over the account's, even one that names no gradient.
Palette tinted(App& app, const std::optional<std::string>& here) {
  const auto& account = app.state<AccountTheme>().chosen;
  const auto presets = palette::gradient_presets();
  const auto preset = here ? palette::preset_number(*here) : std::optional<size_t>(account.preset);
  const Palette base = palette::for_theme(base_theme(app));
  // A number past the end of the list counts as no preset. With a choice made here the colours
  // below are then empty too, which leaves the plain base theme.
  if (preset && *preset < presets.size()) {
    const auto& gradient = presets[*preset];
    return palette::with_preset(gradient.light ? palette::for_theme(LIGHT) : base, gradient);
  }
  constexpr float USUAL_MIX = 85;
  const auto colours = here ? std::vector<uint32_t>() : valid_colours(account.colors);
  return palette::with_gradient(base, colours, account.angle, account.base_mix.value_or(USUAL_MIX));
}

bool is_light(palette::Colour ground) {
  // The weights add up to 1000, so the limit is half of 255: a grey of 128 gives 128,000 and is
  // light, one of 127 gives 127,000 and isn't.
  return 299 * ground.r + 587 * ground.g + 114 * ground.b > 127'500;
}

// No theme names all colours. The others come from the built-in theme whose texts can be read on this one's ground.
Palette recoloured(App& app, const plindor::theme::ParsedTheme& theme) {
  std::map<std::string, palette::Colour> slots;
  for (const auto& [slot, variable, colour] : theme.applied)
    slots.emplace(slot->key, palette::Colour{colour.red, colour.green, colour.blue, colour.alpha});
  const Palette shown = palette::with_slots(palette::for_theme(base_theme(app)), slots);
  // If a theme paints bg_primary white over the dark base, is_light is true but shown.light is
  // false, so the same slots are laid over the light theme instead.
  const bool fits = is_light(shown.bg_primary) == shown.light;
  return palette::with_visible_texts(fits ? shown
                                          : palette::with_slots(palette::for_theme(shown.light ? DARK : LIGHT), slots));
}

Palette with_high_contrast(Palette palette) {
  const auto opaque = [](uint8_t r, uint8_t g, uint8_t b) { return palette::Colour{r, g, b, 255}; };
  const auto strong = palette.light ? opaque(0, 0, 0) : palette::WHITE;
  const auto quiet = palette.light ? opaque(0x26, 0x28, 0x2e) : opaque(0xe2, 0xe4, 0xe8);
  palette.text_normal = palette.header_primary = palette.interactive_hover = palette.interactive_active = strong;
  palette.text_muted = palette.text_faint = palette.header_secondary = palette.interactive_normal = quiet;
  palette.border = palette.light ? palette::black(120) : palette::Colour{0x6e, 0x6e, 0x6e, 0x6e};
  return palette;
}

}

void apply_theme(App& app) {
  constexpr float FULL_COLOUR = 0.995f;
  const auto& appearance = app.state<prefs::Appearance>();
  const auto& css = app.state<CssTheme>().parsed;  // wins over gradients
  Palette palette = css ? recoloured(app, *css) : tinted(app, appearance.theme_color);
  if (appearance.saturation < FULL_COLOUR) palette = palette::desaturated(std::move(palette), appearance.saturation);
  // Comes after the desaturation, so that the strong text colours stay as they are set. While the
  // contrast follows the desktop, the switch for this machine isn't looked at.
  if (appearance.contrast_sync ? desktop_look::wants_high_contrast() : appearance.high_contrast)
    palette = with_high_contrast(std::move(palette));
  if (palette != palette::current()) palette::apply(std::move(palette), app.ctx());
}

std::optional<palette::Gradient> account_gradient(App& app) {
  // Without a choice from here, tinted looks at the account's colours alone.
  return tinted(app, {}).gradient;
}

// The result may point into the stored name: don't keep it across set_base_theme.
std::string_view base_theme(App& app) {
  const std::string& name = plugin_host(app).theme.base;
  return name.empty() ? DARK : std::string_view(name);
}

void pick_base_theme(App& app, std::string_view name) {
  auto& appearance = app.state<prefs::Appearance>();
  // "none" is still a choice, so it also keeps the account's gradient away. theme_dark remembers
  // which dark theme follow_system_theme brings back after a light phase.
  appearance.theme_color = "none";
  if (name != LIGHT) appearance.theme_dark = name;
  // Otherwise the desktop would take the pick back in the next frame.
  if (desktop_look::prefers_dark() == (name == LIGHT)) appearance.theme_follow_device = false;
  set_base_theme(app, name);
  prefs::save(app);
  if (appearance.sync_theme && !app.state<Session>().demo) save_to_account(app, name);
}

void hear_account_theme(App& app, const std::optional<std::string>& before, std::string_view theme) {
  const std::filesystem::path file = heard_theme_file(app);
  const std::string heard = files::read(file).value_or("");
  if (theme.empty() || heard == theme) return;
  // Written before anything is decided, so that the same news is weighed only once, even if the
  // theme isn't taken over.
  files::replace(file, theme);
  const std::string& known = before ? *before : heard;
  // After a pick of "onyx" the file is empty and the account was told "midnight". If the service
  // then answers "dark", that is the same pick under its only dark name, and "onyx" stays. With
  // neither `before` nor a remembered theme there is nothing to compare, so the news is just
  // noted.
  const bool is_renamed = heard.empty() && theme == DARK && (known == "darker" || known == "midnight");
  if (known == theme || is_renamed || (!before && heard.empty())) return;

  auto& appearance = app.state<prefs::Appearance>();
  const auto name = std::ranges::find(THEME_NAMES, theme, &ThemeName::at_the_service);
  const bool is_wanted = appearance.sync_theme && !appearance.theme_follow_device;
  if (!is_wanted || name == std::end(THEME_NAMES) || name->here == base_theme(app)) return;
  if (name->here != LIGHT) appearance.theme_dark = name->here;
  set_base_theme(app, name->here);
  prefs::save(app);
}

void follow_system_theme(App& app, toolkit::Context&) {
  const auto& appearance = app.state<prefs::Appearance>();
  if (appearance.reduced_motion_sync && desktop_look::reduces_motion() != prefs::applied().reduces_motion())
    prefs::apply(app);
  if (auto& seen = app.state<DesktopContrast>().is_high;
      appearance.contrast_sync && seen != desktop_look::wants_high_contrast()) {
    seen = !seen;
    apply_theme(app);
  }
  if (!appearance.theme_follow_device) return;
  const auto dark = desktop_look::prefers_dark();
  // Nothing to do if the desktop states no preference or the base already agrees: a dark desktop
  // accepts "onyx" as well as "dark". Only a change between light and dark goes on.
  if (!dark || *dark != (base_theme(app) == LIGHT)) return;
  set_base_theme(app, !*dark ? LIGHT : appearance.theme_dark.empty() ? DARK : appearance.theme_dark);
  apply_theme(app);
}

}
