#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::settings {

const char* theme_swatches(Ui&, std::string_view current);  // the base theme that was clicked, or null

// `selection` is none for the account's gradient, "none" for no gradient, or "preset:3". True: it was changed.
bool colour_theme_swatches(Ui&, std::optional<std::string>& selection,
                           const std::optional<palette::Gradient>& of_account);

}
