/*
 * Walks one client through the order of precedence in apply_theme, each step building on the state
 * that the last one left. The palette is global, so the test ends by bringing it back to the plain
 * dark theme.
 */
#include <doctest/doctest.h>

#include "app/settings/plugins.h"
#include "app/settings/theme.h"
#include "local/prefs/appearance.h"
#include "style/gradients.h"
#include "style/toolkit_style.h"
#include "testing/client.h"

TEST_CASE("the colours follow the theme chosen here, then the account's") {
  testing::Client client;
  auto& appearance = client.app.state<prefs::Appearance>();
  auto& account = client.app.state<app::AccountTheme>().chosen;
  const auto themed = [&] {
    app::apply_theme(client.app);
    return palette::current();
  };
  const auto& presets = palette::gradient_presets();
  const auto dark = palette::for_theme("dark");

  app::plugin_host(client.app).theme.base = "light";
  CHECK(themed() == palette::for_theme("light"));
  app::plugin_host(client.app).theme.base = "";
  // The unreadable colour is skipped, and the one that remains is enough for a gradient.
  account.colors = {"#ff8800", "nonsense"};
  CHECK(themed().gradient);
  account.preset = 8;
  CHECK(themed() == palette::with_preset(dark, presets[8]));
  appearance.theme_color = "preset:9";
  CHECK(themed() == palette::with_preset(dark, presets[9]));
  // There is no such preset, yet neither the account's preset 8 nor its colours come back: the
  // choice made here still wins.
  appearance.theme_color = "preset:99";
  CHECK(themed() == dark);
  appearance.high_contrast = true;
  CHECK(themed().text_normal == palette::WHITE);
  appearance.high_contrast = false;
  appearance.saturation = 0;
  CHECK(themed() == palette::desaturated(dark, 0));
  appearance.saturation = 1;
  CHECK(themed() == dark);
}
