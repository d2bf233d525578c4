#pragma once

#include "ui/widgets/buttons.h"

namespace ui::server_settings {

// "Save Changes" and "Reset", below a form that is saved by itself and not by the window's bar.
struct SaveRow {
  bool saved = false, reset = false;  // what was clicked
};
SaveRow save_row(Ui&, bool is_valid, bool is_saving);

}
