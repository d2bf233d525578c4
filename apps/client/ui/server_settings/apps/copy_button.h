#pragma once

#include <string_view>

#include "ui/widgets/buttons.h"

namespace ui::server_settings {

struct CopyButton {
  Caption caption = "Copy", copied = "Copied";
  ButtonKind kind = ButtonKind::Primary, copied_kind = ButtonKind::Confirm;
};

// Puts the link on the clipboard and says so for a moment. Without a link it is disabled.
void copy_button(Ui&, Id, std::string_view link, const CopyButton& = {});

}
