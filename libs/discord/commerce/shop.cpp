#include "discord/commerce/shop.h"

#include <fmt/format.h>

#include "base/json/record.h"
#include "discord/addresses.h"

namespace discord::commerce {

constexpr json::Fields money_fields{
    json::field<&Money::amount>("amount"),
    json::field<&Money::currency>("currency"),
    json::field<&Money::exponent>("exponent"),
};

constexpr json::Fields country_prices_fields{
    json::field<&CountryPrices::country_code>("country_code"),
    json::field<&CountryPrices::prices>("prices"),
};

constexpr json::Fields shop_price_fields{json::field<&ShopPrice::country_prices>("country_prices")};

constexpr json::Fields shop_item_fields{
    json::field<&ShopItem::type>("type"),
    json::field<&ShopItem::sku_id>("sku_id"),
    json::nullable<&ShopItem::asset>("asset"),
    json::nullable<&ShopItem::label>("label"),
    json::nullable<&ShopItem::thumbnail_preview_src>("thumbnailPreviewSrc"),
};

constexpr json::Fields shop_product_fields{
    json::field<&ShopProduct::sku_id>("sku_id"),   json::field<&ShopProduct::name>("name"),
    json::field<&ShopProduct::summary>("summary"), json::field<&ShopProduct::type>("type"),
    json::field<&ShopProduct::items>("items"),     json::field<&ShopProduct::prices>("prices"),
};

constexpr json::Fields shop_category_fields{
    json::field<&ShopCategory::sku_id>("sku_id"),
    json::field<&ShopCategory::name>("name"),
    json::field<&ShopCategory::summary>("summary"),
    json::nullable<&ShopCategory::hero_banner_url>("hero_banner_url"),
    json::nullable<&ShopCategory::hero_logo_url>("hero_logo_url"),
    json::nullable<&ShopCategory::catalog_banner_url>("catalog_banner_url"),
    json::field<&ShopCategory::products>("products"),
};

constexpr json::Fields shop_fields{json::field<&Shop::categories>("categories")};

std::string image_url(const ShopItem& item) {
  using namespace collectible_type;
  if (item.type == EFFECT) return item.thumbnail_preview_src;
  if (item.asset.empty()) return {};
  if (item.type == DECORATION)
    return fmt::format("{}/avatar-decoration-presets/{}.png?size=160&passthrough=false", addresses::MEDIA, item.asset);
  if (item.type != NAMEPLATE) return {};
  const std::string_view slash = item.asset.ends_with('/') ? "" : "/";
  return fmt::format("{}/assets/collectibles/{}{}static.png", addresses::MEDIA, item.asset, slash);
}

const json::Table Money::table = json::table<money_fields>;
const json::Table CountryPrices::table = json::table<country_prices_fields>;
const json::Table ShopPrice::table = json::table<shop_price_fields>;
const json::Table ShopItem::table = json::table<shop_item_fields>;
const json::Table ShopProduct::table = json::table<shop_product_fields>;
const json::Table ShopCategory::table = json::table<shop_category_fields>;
const json::Table Shop::table = json::table<shop_fields>;

}
