#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/lives.h"
#include "discord/settings_proto/user_settings.h"
#include "style/palette.h"

namespace toolkit {
class Context;
}

namespace app {

class App;

// "light", "ash", "dark" or "onyx", which all else tints; empty: none chosen.
struct BaseTheme {
  std::string name;
  std::filesystem::path file{};  // where it is kept; none before it is loaded
  static constexpr auto lives = base::Lives::Program;
};

// The colours that the account has in its other clients.
struct AccountTheme {
  discord::settings_proto::AccountTheme chosen;
};

// The one place where the palette changes. Called after anything that it depends on did; cheap when nothing differs.
void apply_theme(App&);

std::optional<palette::Gradient> account_gradient(App&);

std::string_view base_theme(App&);
void pick_base_theme(App&, std::string_view name);  // ends the colour theme; kept, and told to the account if wanted
void load_base_theme(App&);
void follow_system_theme(App&, toolkit::Context&);

}
