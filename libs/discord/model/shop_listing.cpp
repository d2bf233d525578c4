#include "discord/model/shop_listing.h"

#include "discord/model/lenient.h"
#include "discord/model/snowflake.h"

namespace discord::model {
namespace {

using json::Kind, json::Value;

ShopListing listing_of(const Value& product) {
  ShopListing listing{.description = std::string(product["description"].text()),
                      .price = taken<uint64_t>(product["price_tier"]),
                      .grants_role = id_in(product["role_id"]).has_value()};
  if (product["name"].kind() == Kind::Text) listing.name = product["name"].text();
  if (!listing.price) listing.price = taken<uint64_t>(product["price"]["amount"]);
  if (const Value& currency = product["price"]["currency"]; currency.kind() == Kind::Text)
    listing.currency = currency.text();
  return listing;
}

}

bool read(json::Reader& reader, ServerShop& shop) {
  Value answer;
  if (!read(reader, answer)) return false;
  const Value& products = answer.kind() == Kind::List               ? answer
                          : answer["listings"].kind() == Kind::List ? answer["listings"]
                                                                    : answer["products"];
  for (const Value& product : products.items())
    if (product["published"] != Value(false)) shop.listings.push_back(listing_of(product));
  return true;
}

}
