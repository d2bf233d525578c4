#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "discord/settings_proto/user_settings.h"
#include "style/palette.h"

namespace toolkit {
class Context;
}

namespace app {

class App;

// The colours that the account has in its other clients.
struct AccountTheme {
  discord::settings_proto::AccountTheme chosen;
};

// The one place where the palette changes. Called after anything that it depends on did; cheap when nothing differs.
void apply_theme(App&);

std::optional<palette::Gradient> account_gradient(App&);

std::string_view base_theme(App&);                  // "light", "ash", "dark" or "onyx", the base of all other colours
void pick_base_theme(App&, std::string_view name);  // ends the colour theme; kept here, and by the account if wanted
// Takes the theme over if another device has picked it since. `before`: the account's theme as this run knew it; none:
// not yet.
void hear_account_theme(App&, const std::optional<std::string>& before, std::string_view theme);
void follow_system_theme(App&, toolkit::Context&);

}
