#pragma once

#include "discord/api/reqlog.h"
#include "ui/widgets/names.h"

namespace ui::request_log {

void draw_chart(Ui&, const discord::reqlog::RequestLogMinute&);  // a bar a second, the newest at the left

}
