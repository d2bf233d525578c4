#pragma once

#include "ui/widgets/names.h"

// Choices that need a sentence of explanation.
namespace ui::server_settings {

struct Option {
  Caption title, text;
  bool enabled = true;
};

Response radio_card(Ui&, const Option&, bool selected);
void check_card(Ui&, const Option&, bool& on);

}
