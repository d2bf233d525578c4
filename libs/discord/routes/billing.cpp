#include "discord/routes/billing.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<std::vector<commerce::Payment>> payments() {
  return {Get, path("/users/@me/billing/payments?limit=30")};
}

Route<std::vector<commerce::Subscription>> subscriptions_with_gifts() {
  return {Get, path("/users/@me/billing/subscriptions?sync_level=1&with_gift_subscription=true")};
}

Route<std::vector<commerce::BoostSlot>> boost_slots() {
  return {Get, path("/users/@me/guilds/premium/subscription-slots")};
}

Route<std::vector<commerce::Gift>> purchased_gifts() {
  return {Get, path("/users/@me/entitlements/gifts")};
}

Route<commerce::GiftCode> gift_code(std::string_view code) {
  return {Get, path("/entitlements/gift-codes/{}?with_application=false&with_subscription_plan=true", code)};
}

Route<> redeem_gift_code(std::string_view code) {
  return {Post, path("/entitlements/gift-codes/{}/redeem", code), object({{"payment_source_id", nullptr}})};
}

}
