#pragma once

#include <string>
#include <string_view>

#include "discord/commerce/subscriptions.h"
#include "ui/widgets/names.h"

namespace ui::shop {

std::string_view plan_name(const discord::commerce::Subscription&);
std::string renewal_line(const discord::commerce::Subscription&);

void draw_nitro_banner(Ui&, const discord::commerce::Subscription*, float width);  // null: an offer

}
