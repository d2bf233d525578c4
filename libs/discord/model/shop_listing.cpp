/*
 * Collects what a server sells from an answer that is a list itself or holds one under "listings"
 * or, failing that, "products". Each product goes through listing_of, which checks the kind of
 * name and currency so that a wrong one leaves the default.
 */
#include "discord/model/shop_listing.h"

#include "discord/model/lenient.h"
#include "discord/model/snowflake.h"

namespace discord::model {
namespace {

using json::Kind, json::Value;

ShopListing listing_of(const Value& product) {
  ShopListing listing{.description = std::string(product["description"].text()),
                      .price = taken<uint64_t>(product["price_tier"]),  // in dollars; other prices follow from it
                      .grants_role = id_in(product["role_id"]).has_value()};
  if (product["name"].kind() == Kind::Text) listing.name = product["name"].text();
  const Value& price = product["price"];
  // An exact amount replaces the price tier. Without one, currency and exponent are ignored and
  // the tier stays as the price, if there is any.
  if (const auto amount = taken<uint64_t>(price["amount"]))
    listing.price = amount;
  else
    return listing;
  if (price["currency"].kind() == Kind::Text) listing.currency = price["currency"].text();
  listing.decimals = taken<uint32_t>(price["exponent"]).value_or(listing.decimals);
  return listing;
}

}

bool read(json::Reader& reader, ServerShop& shop) {
  Value answer;
  if (!read(reader, answer)) return false;
  const Value& products = answer.kind() == Kind::List               ? answer
                          : answer["listings"].kind() == Kind::List ? answer["listings"]
                                                                    : answer["products"];
  // Only an explicit false hides a product; one without "published" is listed.
  for (const Value& product : products.items())
    if (product["published"] != Value(false)) shop.listings.push_back(listing_of(product));
  return true;
}

}
