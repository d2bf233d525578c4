// Payments, subscriptions, boosts and gifts. In the furnished world ana has some of each, and the gift code is SOUP.
#include "discord/testing/furniture.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::list, json::Value;

constexpr int64_t DAY = 24 * 3600;

template <const char* NAME> Answer owned(Call& call) {
  return ok(call.me->collections[NAME]);
}
constexpr char PAYMENTS[] = "payments", SUBSCRIPTIONS[] = "subscriptions", SLOTS[] = "boost_slots", GIFTS[] = "gifts";

Value& named_code(Call& call) {
  for (Value& code : call.world.collections["gift_codes"])
    if (code["code"].text() == call.parts[0]) return code;
  refuse(404, "Unknown Gift Code", 10038);
}

Answer gift_code(Call& call) {
  return ok(named_code(call));
}

Answer redeem(Call& call) {
  Value& code = named_code(call);
  if (code["redeemed"].boolean()) return error(400, "This gift has been redeemed already.", 50050);
  code = merged(code, object({{"redeemed", true}, {"uses", 1}}));
  return ok(object({{"id", new_id()}}));
}

void add_purchases(World& world) {
  Collections& ana = world.person_by_name("ana")->collections;
  const Value nitro = object({{"name", "Nitro"}}), monthly = object({{"name", "Nitro Monthly"}});
  const auto payment = [](const char* what, int amount, int status, int64_t days_ago) {
    return object({{"id", new_id()},
                   {"description", what},
                   {"amount", amount},
                   {"currency", "eur"},
                   {"status", status},
                   {"created_at", timestamp(-days_ago * DAY)}});
  };
  ana[PAYMENTS] = {payment("Server Boost Monthly", 499, 1, 3), payment("Nitro Monthly", 999, 4, 40)};
  ana[SUBSCRIPTIONS] = {object({{"id", new_id()},
                                {"type", 1},
                                {"status", 1},
                                {"created_at", timestamp(-90 * DAY)},
                                {"current_period_start", timestamp(-3 * DAY)},
                                {"current_period_end", timestamp(27 * DAY)},
                                {"items", list({object({{"plan_id", "590665532894740483"}, {"quantity", 2}})})}})};
  ana[SLOTS] = {object({{"id", new_id()},
                        {"canceled", false},
                        {"cooldown_ends_at", timestamp(4 * DAY)},
                        {"premium_guild_subscription", object({{"id", new_id()}, {"guild_id", KITCHEN}})}}),
                object({{"id", new_id()},
                        {"canceled", false},
                        {"cooldown_ends_at", nullptr},
                        {"premium_guild_subscription", nullptr}})};
  ana[GIFTS] = {object({{"id", new_id()}, {"sku", nitro}, {"subscription_plan", monthly}})};
  world.collections["gift_codes"] = {object({{"code", "SOUP"},
                                             {"uses", 0},
                                             {"max_uses", 1},
                                             {"redeemed", false},
                                             {"expires_at", timestamp(2 * DAY)},
                                             {"store_listing", object({{"sku", nitro}})},
                                             {"subscription_plan", monthly}})};
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/users/@me/billing/payments", owned<PAYMENTS>},
    {"GET", "/users/@me/billing/subscriptions", owned<SUBSCRIPTIONS>},
    {"GET", "/users/@me/guilds/premium/subscription-slots", owned<SLOTS>},
    {"GET", "/users/@me/entitlements/gifts", owned<GIFTS>},
    {"GET", "/entitlements/gift-codes/:", gift_code},
    {"POST", "/entitlements/gift-codes/:/redeem", redeem},
};
// clang-format on

}

extern const Subject BILLING{.routes = ROUTES, .furnish = add_purchases};

}
