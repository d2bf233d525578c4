#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json/reader.h"

namespace discord::model {

// A role or a download that a server sells.
struct ShopListing {
  std::optional<std::string> name;
  std::string description;
  std::optional<uint64_t> price;
  std::string currency = "usd";
  uint32_t decimals = 2;  // of the price
  bool grants_role = false;
};

struct ServerShop {
  std::vector<ShopListing> listings;  // the published ones
};

bool read(json::Reader&, ServerShop&);

}
