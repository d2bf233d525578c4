/*
 * Lists the products that a guild sells, straight from its "products" collection, and stocks the
 * workshop guild with a few of them.
 */
#include "discord/testing/furniture.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object;

Answer list_products(Call& call) {
  return ok(object({{"listings", call.guild().collections["products"]}}));
}

void furnish_shop(World& world) {
  Guild& workshop = world.guilds.at(WORKSHOP);
  // Replaces the whole list, so a feature set on the workshop earlier is lost.
  workshop.record.set("features", json::list({"PRODUCTS_AVAILABLE_FOR_PURCHASE"}));
  // The records differ in shape: one has only a price tier, one only a price, the saw has both and
  // the unpublished plans have neither. Of the two prices, just the saw's names its exponent.
  workshop.collections["products"] = {
      object({{"name", "Master of the bench"},
              {"description", "A colour of your own, and the key to the tool room."},
              {"role_id", new_id()},
              {"price_tier", 499}}),
      object({{"name", "Plans for a stool"},
              {"description", "Twelve pages with every measure, for pine or oak."},
              {"price", object({{"amount", 1000}, {"currency", "EUR"}})}}),
      object({{"name", "A saw"},
              {"price_tier", 499},
              {"price", object({{"amount", 500}, {"currency", "jpy"}, {"exponent", 0}})}}),
      object({{"name", "Plans for a wardrobe"}, {"published", false}}),
  };
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/products/listings", list_products},
};
// clang-format on

}

extern const Subject SERVER_SHOP{.routes = ROUTES, .furnish = furnish_shop};

}
