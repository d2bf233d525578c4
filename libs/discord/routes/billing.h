#pragma once

#include <vector>

#include "discord/commerce/billing.h"
#include "discord/commerce/subscriptions.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<std::vector<commerce::Payment>> payments();
Route<std::vector<commerce::Subscription>> subscriptions_with_gifts();
Route<std::vector<commerce::BoostSlot>> boost_slots();
Route<std::vector<commerce::Gift>> purchased_gifts();
Route<commerce::GiftCode> gift_code(std::string_view code);
Route<> redeem_gift_code(std::string_view code);

}
