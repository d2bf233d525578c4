#pragma once

#include <vector>

#include "discord/model/screening_form.h"
#include "ui/widgets/names.h"

namespace ui::server_settings {

void draw_join_application(Ui&, std::vector<FormQuestion>&);

}
