// The shop of decorations, effects and nameplates, with the pictures of ../drawings.
#include <fmt/format.h>

#include "base/carried.h"
#include "discord/addresses.h"
#include "discord/commerce/shop.h"
#include "discord/testing/routes.h"

extern "C" const base::CarriedFile carried_served_night, carried_served_hills, carried_served_sea,
    carried_served_night_logo, carried_served_hills_logo, carried_served_sea_logo, carried_served_orbit,
    carried_served_wreath, carried_served_bubbles;

namespace discord::testing {
namespace {

using namespace commerce::collectible_type;
using json::object, json::list, json::Value;

struct Product {
  const char* name;
  uint32_t type;
  int cents;
};

constexpr struct Theme {
  uint64_t sku;  // its products have the next ones
  const char *name, *summary, *scene, *decoration;
  Product products[4];
} THEMES[] = {
    {8100,
     "Night Sky",
     "For those who stay up to count the stars.",
     "night",
     "orbit",
     {{"Stargazer Bundle", BUNDLE, 1299},
      {"Moonrise", EFFECT, 599},
      {"Far Peaks", NAMEPLATE, 499},
      {"Brass Telescope", FRAME, 399}}},
    {8200,
     "Harvest",
     "Warm light and the last leaves of the year.",
     "hills",
     "wreath",
     {{"Autumn Wreath", DECORATION, 599},
      {"Golden Hour", EFFECT, 599},
      {"Rolling Hills", NAMEPLATE, 499},
      {"Harvest Bundle", BUNDLE, 1299}}},
    {8300,
     "Under the Sea",
     "Take a deep breath.",
     "sea",
     "bubbles",
     {{"Bubbles", DECORATION, 599},
      {"The Shoal", EFFECT, 599},
      {"Kelp Forest", NAMEPLATE, 499},
      {"Diver's Bundle", BUNDLE, 1299}}},
};

std::string scene_url(const Theme& theme, std::string_view ending = "") {
  return fmt::format("{}/scenes/{}{}.png", addresses::MEDIA, theme.scene, ending);
}

Value price(int cents) {
  const Value money = object({{"amount", cents}, {"currency", "eur"}, {"exponent", 2}});
  return object({{"country_prices", object({{"country_code", "DE"}, {"prices", list({money})}})}});
}

Value item(const Theme& theme, uint32_t type) {
  Value item = object({{"type", type}, {"sku_id", Snowflake{theme.sku + 50 + type}}});
  if (type == DECORATION) item.set("asset", theme.decoration);
  if (type == EFFECT) item.set("thumbnailPreviewSrc", scene_url(theme));
  if (type == NAMEPLATE) item.set("asset", fmt::format("nameplates/{}/", theme.scene));
  return item;
}

Value category(const Theme& theme) {
  Value products = list();
  for (uint64_t sku = theme.sku; const Product& product : theme.products)
    products.push(object({{"sku_id", Snowflake{++sku}},
                          {"name", product.name},
                          {"summary", fmt::format("From the {} collection.", theme.name)},
                          {"type", product.type},
                          {"items", product.type == BUNDLE ? list({item(theme, FRAME), item(theme, DECORATION)})
                                                           : list({item(theme, product.type)})},
                          {"prices", object({{"0", price(product.cents)}, {"4", price(product.cents - 100)}})}}));
  return object({{"sku_id", Snowflake{theme.sku}},
                 {"name", theme.name},
                 {"summary", theme.summary},
                 {"hero_banner_url", scene_url(theme)},
                 {"hero_logo_url", scene_url(theme, "_logo")},
                 {"products", std::move(products)}});
}

Answer shop(Call&) {
  Value categories = list();
  for (const Theme& theme : THEMES) categories.push(category(theme));
  return ok(object({{"categories", std::move(categories)}}));
}

template <const base::CarriedFile& FILE> Answer picture(Call&) {
  return {200, std::string(FILE.text()), "image/png"};
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/collectibles-shop", shop},
    {"GET", "/cdn/scenes/night.png", picture<carried_served_night>, true},
    {"GET", "/cdn/scenes/hills.png", picture<carried_served_hills>, true},
    {"GET", "/cdn/scenes/sea.png", picture<carried_served_sea>, true},
    {"GET", "/cdn/scenes/night_logo.png", picture<carried_served_night_logo>, true},
    {"GET", "/cdn/scenes/hills_logo.png", picture<carried_served_hills_logo>, true},
    {"GET", "/cdn/scenes/sea_logo.png", picture<carried_served_sea_logo>, true},
    {"GET", "/cdn/assets/collectibles/nameplates/night/static.png", picture<carried_served_night>, true},
    {"GET", "/cdn/assets/collectibles/nameplates/hills/static.png", picture<carried_served_hills>, true},
    {"GET", "/cdn/assets/collectibles/nameplates/sea/static.png", picture<carried_served_sea>, true},
    {"GET", "/cdn/avatar-decoration-presets/orbit.png", picture<carried_served_orbit>, true},
    {"GET", "/cdn/avatar-decoration-presets/wreath.png", picture<carried_served_wreath>, true},
    {"GET", "/cdn/avatar-decoration-presets/bubbles.png", picture<carried_served_bubbles>, true},
};
// clang-format on

}

extern const Subject COLLECTIBLES{.routes = ROUTES};

}
