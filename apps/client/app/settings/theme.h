#pragma once

#include <string>

#include "base/lives.h"
#include "discord/settings_proto/user_settings.h"

namespace toolkit {
class Context;
}

namespace app {

class App;

// "light", "ash", "dark" or "onyx", which all else tints; empty: none chosen.
struct BaseTheme {
  std::string name;
  static constexpr auto lives = base::Lives::Program;
};

// The colours that the account has in its other clients.
struct AccountTheme {
  discord::settings_proto::AccountTheme chosen;
};

// The one place where the palette changes. Called after anything that it depends on did; cheap when nothing differs.
void apply_theme(App&);

void load_base_theme(App&);
void follow_system_theme(App&, toolkit::Context&);

}
