/*
 * Draws the Shop page as a column of collections, each with a banner, a name, an optional summary
 * and a grid of products, followed by a button to the whole shop. Nothing is sold in the app:
 * clicks on banners, products and the button lead to the service's site. The page keeps no state
 * of its own. It asks for the collections at each draw, and who is shopping is read once and
 * handed to every product card.
 */
#include <algorithm>

#include "base/text/characters.h"
#include "discord/addresses.h"
#include "store/nitro.h"
#include "store/store.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/friends/page_header.h"
#include "ui/shop/page_frame.h"
#include "ui/shop/pages.h"
#include "ui/shop/product_card.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/tooltips.h"
#include "ui/widgets/whole_image.h"

namespace ui::shop {
namespace {

using discord::addresses::WEB_HOST;

// Buying happens on the service's site.
void open_in_shop(Ui& ui, Snowflake sku) {
  // Collections and products share this form of address, so either kind of SKU can be passed.
  open_on_site(ui, "/shop#itemSkuId=" + to_string(sku));
}

void draw_banner(Ui& ui, const ShopCategory& collection) {
  // The height follows the width within limits: 800 gives 216, while 400 would give 108 and is
  // raised to 150, and 1200 would give 324 and is cut to 300.
  const float width = ui.available_width(), height = std::clamp(0.27f * width, 150.f, 300.f);
  const Response banner = ui.allocate({width, height}, Sense::clicks());
  if (banner.hand().describe(WidgetNode::Link, collection.name).clicked()) open_in_shop(ui, collection.sku_id);
  // This comes after the space has been allocated, so a banner scrolled out of view still takes up
  // its height and the page's length stays the same. Only the painting and its pictures are
  // skipped.
  if (!ui.is_visible(banner.rect)) return;

  ui.painter().rect(banner.rect, CornerRadii::same(12), palette::current().bg_secondary);
  // The hero banner is preferred and the catalog's one is the fallback. With neither, the plain
  // fill painted above remains.
  const std::string& picture =
      collection.hero_banner_url.empty() ? collection.catalog_banner_url : collection.hero_banner_url;
  if (!picture.empty()) paint_image_fit(ui, banner.rect, picture, CornerRadii::same(12));
  // The logo's box is centred at a quarter of the width: in a banner 1000 wide it reaches from 70
  // to 430, which keeps it in the left half.
  const Rect logo = Rect::around(banner.rect.min + Vec2{width / 4, height / 2}, {0.36f * width, 0.6f * height});
  paint_whole_image(ui, logo, collection.hero_logo_url);
  tooltip(banner, i18n::translate_format("Open this collection on {host}", {{"host", WEB_HOST}}));
}

void draw_collection(Ui& ui, const ShopCategory& collection, const Shopper& shopper) {
  const auto& colours = palette::current();
  draw_banner(ui, collection);
  ui.space(16);
  label(ui, collection.name, fonts::bold(20), colours.header_primary);
  // Trimmed first, so a summary of nothing but blanks adds neither an empty line nor the gap above
  // it.
  if (const std::string_view summary = text::trim(collection.summary); !summary.empty()) {
    ui.space(2);
    label(ui, summary, fonts::plain(14), colours.text_muted);
  }
  ui.space(12);
  const Grid grid = Grid::fitting(ui.available_width(), 200);
  // The height grows with the card's width, while the part for the text stays fixed. It is
  // computed after the grid, which settles that width.
  const float height = grid.card_width + PRODUCT_TEXT_HEIGHT;
  draw_grid(ui, grid, collection.products.size(), height, [&](const Rect& card, size_t place) {
    const ShopProduct& product = collection.products[place];
    // The id combines the collection's SKU with the place in it, so a product that appears in two
    // collections gets two different ids.
    if (draw_product_card(ui, card, Id::of("product", collection.sku_id, place), product, shopper))
      open_in_shop(ui, product.sku_id);
  });
}

void draw_footer(Ui& ui) {
  ui.centered_column([](Ui& ui) {
    const std::string caption = i18n::translate_format("Browse the whole Shop on {host}", {{"host", WEB_HOST}});
    if (button(ui, caption, {.kind = ButtonKind::Neutral, .min_size = {64, 38}}).clicked()) open_on_site(ui, "/shop");
  });
}

void draw_contents(App& app, Ui& ui) {
  const auto collections = app::load(app, routes::shop());
  // Returns with a notice until the collections are there, so the loop below can read them. The
  // footer is left out in that case too.
  if (not_loaded(ui, collections, {.loading = "Loading the Shop…", .failure = "Couldn't load the Shop."})) return;
  // Stands in for the user while the store has no `me`, so that product cards can be drawn all the
  // same.
  const User nobody;
  const Shopper shopper{app.store()->me ? *app.store()->me : nobody, store::has_nitro(app.store())};
  for (const ShopCategory& collection : collections->categories) {
    ui.space(20);
    draw_collection(ui, collection, shopper);
  }
  // An empty shop gets a note, but the button to the site still follows it.
  if (collections->categories.empty()) friends::draw_empty_page(ui, "Nothing is on show right now. Check back soon!");
  ui.space(8);
  draw_footer(ui);
  ui.space(24);
}

}

void draw_shop_page(App& app, Ui& ui) {
  draw_page(
      ui, {.icon = icons::SHOP, .title = "Shop"}, [&](Ui& ui) { draw_orb_balance(app, ui); },
      [&](Ui& ui) { draw_contents(app, ui); });
}

}
