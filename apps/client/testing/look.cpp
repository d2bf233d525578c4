/*
 * Tries the client in different themes, window sizes and languages, and reports texts that can't
 * be read. Theme and size are put on first and last, while the language is switched just for the
 * duration of one look.
 */
#include "testing/look.h"

#include <cstdlib>
#include <sstream>

#include <fmt/format.h>

#include "app/settings/plugins.h"
#include "app/settings/theme.h"
#include "app/settings/user_settings.h"
#include "style/fonts.h"
#include "testing/unreadable.h"
#include "text/i18n.h"

namespace testing {
namespace {

void use_language(SignedIn& client, const std::string& language) {
  if (language == i18n::current_locale()) return;
  app::use_language(client.app, language);
  fonts::install_fonts(client.screen.ctx(), language);
  client.settle();
}

}

std::vector<Look> looks() {
  const char* wanted = std::getenv("LOOK");
  if (!wanted) return {{}, {"light", {940, 560}, "de"}};
  Look look;
  // Missing values at the end keep their defaults: "light" alone gives 1280 by 800 in en-US.
  std::istringstream(wanted) >> look.theme >> look.size.x >> look.size.y >> look.language;
  return {look};
}

void put_on(SignedIn& client, const Look& look) {
  app::plugin_host(client.app).theme.base = look.theme;
  app::apply_theme(client.app);
  client.screen.resize(look.size);
  client.settle();
}

std::string look_at(SignedIn& client, const Look& look, std::string_view place) {
  // Counts on through the whole run, so that pictures of the same place get different names.
  static int pictures = 0;
  use_language(client, look.language);
  for (int i = 0; i < 2; ++i) {  // lets all movements end, also of a tooltip that appears only then
    client.screen.advance(1);
    client.settle();
  }
  if (const char* folder = std::getenv("PICTURES"))
    client.save_picture(fmt::format("{}/{}-{:03}-{}.png", folder, place, pictures++, look.theme));
  // Must come before the switch back, which would replace the texts.
  std::string unreadable = unreadable_texts(client);
  use_language(client, "en-US");
  return unreadable;
}

}
