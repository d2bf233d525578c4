/*
 * Draws a server's shop page: a banner, a notice, and then a grid of products or, for those who
 * can manage a server without any, hints for a first product. draw_shop_page loads the listings,
 * and everything under the banner waits for them. Cards and buttons only report clicks, which it
 * gathers and turns into one opening of the web page at the end. draw_unpublished_notice loads the
 * same route by itself, to tell managers that members can't see the page yet.
 */
#include "ui/guild_pages/shop_page.h"

#include <algorithm>
#include <array>
#include <span>

#include <fmt/format.h>

#include "app/pages.h"
#include "base/text/shorten.h"
#include "discord/addresses.h"
#include "discord/routes/server_shop.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/accent.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/painted_shapes.h"

namespace ui::guild_pages {
namespace {

constexpr float GAP = 14;
constexpr Shades RUST{palette::ACCENT, {172, 71, 27, 255}};

// `text` may hold {site}, which naming_site fills in when the card is drawn. The title is only
// translated, so a placeholder there would stay as it is.
struct FirstProduct {
  const char *icon, *title, *text;
};
constexpr FirstProduct FIRST_PRODUCTS[] = {
    {icons::DOWNLOAD, "Sell a download or a role",
     "Wallpapers, presets, guides, or a role that unlocks members-only channels. You set the price."},
    {icons::OPEN_OUTSIDE, "What will your first product be?",
     "Products are created and priced in Discord's Server Shop settings on {site}."},
};

bool can_manage(App& app, Snowflake guild) {
  return store::guild_permissions(app.store(), guild).has(MANAGE_GUILD);
}

std::string naming_site(const char* text) {
  return i18n::translate_format(text, {{"site", discord::addresses::WEB_HOST}});
}

// The next strip of the page's centred column.
Rect next_strip(Ui& ui, float height, float space_below) {
  // Reserves the full width but returns a centred part of it, with at least 24 free on each side:
  // 600 gives 552, and from 968 on the strip stays at 920.
  const Rect strip = ui.allocate({ui.available_width(), height}).rect;
  ui.space(space_below);
  return Rect::around(strip.center(), {std::min(strip.width() - 48, 920.f), height});
}

void draw_grid(Ui& ui, size_t count, size_t columns, float height, FunctionRef<void(size_t, const Rect&)> draw_card) {
  // `columns` has to be at least 1, or this loop would never advance.
  for (size_t first = 0; first < count; first += columns) {
    const Rect row = next_strip(ui, height, GAP);
    // One gap is added before dividing because each card brings one along: 920 in three columns
    // gives (920 + 14) / 3 - 14, about 297, and the third card ends exactly at the row's edge.
    const float width = (row.width() + GAP) / float(columns) - GAP;
    for (size_t k = 0; k < columns && first + k < count; ++k)
      draw_card(first + k,
                Rect::anchored({row.min.x + float(k) * (width + GAP), row.min.y}, {width, height}, LEFT_TOP));
  }
}

void paint_card(Ui& ui, const Rect& card, Colour fill) {
  ui.painter().rect(card, CornerRadii::same(12), fill, {1, palette::faint(31)});
}

void paint_banner(Ui& ui, const Rect& banner) {
  // The position is a fraction of the banner's size, so the stars spread out with it, while the
  // radius stays fixed. On a banner of 920 by 150, the first star lies at 92, 45.
  struct Star {
    float x, y, radius;
  };
  constexpr Star STARS[] = {{.10f, .30f, 6}, {.18f, .72f, 4}, {.82f, .25f, 7},
                            {.90f, .68f, 4}, {.72f, .80f, 3}, {.28f, .20f, 3}};
  paint_gradient_rect(ui, banner, 14, RUST.rest, {179, 108, 240, 255});
  for (const Star& star : STARS)
    paint_sparkle(ui.painter(), banner.min + Vec2{star.x * banner.width(), star.y * banner.height()}, star.radius,
                  {204, 204, 204, 204});
  paint_icon(ui.painter(), banner.center() - Vec2{0, 20}, icons::SHOP, 34, palette::WHITE);
  ui.painter().text(banner.center() + Vec2{0, 22}, CENTER, i18n::translate("Server Shop"), fonts::bold(28),
                    palette::WHITE);
}

std::array<std::string, 3> notice_lines(App& app, const Guild& guild, bool has_products) {
  using i18n::translate, i18n::translate_format;
  // Products are checked first, so managers get the same lines as members once something is for
  // sale. While `me` isn't known, the last case applies, as for those who can't manage the server.
  if (has_products)
    return {translate_format("{name}'s Shop", {{"name", guild.name}}),
            std::string(translate("Roles and downloads from this server.")),
            naming_site("Buying happens on {site}, where your payment details are.")};
  if (const auto& me = app.store()->me; me && can_manage(app, guild.id))
    return {std::string(translate("Shop access unlocked!")),
            translate_format("Hey {me}! This is where your server can offer members roles and downloads.",
                             {{"me", display_name(*me)}}),
            std::string(translate("Members won't see it until you publish your first product."))};
  return {std::string(translate("Nothing for sale yet")),
          translate_format("{name} hasn't published anything in its shop.", {{"name", guild.name}}),
          std::string(translate("Check back later!"))};
}

void paint_notice(Ui& ui, const Rect& box, const std::array<std::string, 3>& lines) {
  const auto& colours = palette::current();
  const Vec2 disc{box.min.x + 46, box.center().y};
  // The lines start 88 from the left edge, which leaves 12 free on the right.
  const float room = box.width() - 100;
  paint_card(ui, box, colours.bg_secondary);
  // A square of 52 with corners of 26 comes out as a circle.
  ui.painter().rect(Rect::around(disc, {52, 52}), CornerRadii::same(26), {138, 108, 246, 255});
  paint_icon(ui.painter(), disc, icons::SHOP, 22, palette::WHITE);
  paint_line(ui, box.min + Vec2{88, 26}, lines[0], fonts::bold(20), colours.header_primary, room);
  paint_line(ui, box.min + Vec2{88, 52}, lines[1], fonts::plain(14), colours.text_normal, room);
  paint_line(ui, box.min + Vec2{88, 72}, lines[2], fonts::plain(13), colours.text_muted, room);
}

void paint_text_block(Ui& ui, const Rect& room, std::string_view text) {
  const Colour colour = palette::current().text_muted;
  Painter painter = ui.painter_at(room);
  painter.galley(room.min, painter.layout(text, fonts::plain(13), colour, room.width()), colour);
}

bool draw_first_products(Ui& ui, float column_width) {
  const auto& colours = palette::current();
  // From 640 on, the two hints stand side by side, each 313 wide at that point. Below that, they
  // are stacked.
  draw_grid(ui, std::size(FIRST_PRODUCTS), column_width >= 640 ? 2 : 1, 210, [&](size_t i, const Rect& card) {
    const FirstProduct& hint = FIRST_PRODUCTS[i];
    paint_card(ui, card, colours.bg_secondary);
    paint_icon(ui.painter(), {card.center().x, card.min.y + 55}, hint.icon, 38, colours.header_primary);
    paint_fitted_caption(ui, card.min + Vec2{16, 134}, LEFT_CENTER, i18n::translate(hint.title), fonts::bold(16),
                         colours.header_primary, card.width() - 32);
    paint_text_block(ui, {card.min + Vec2{16, 152}, card.max - Vec2{16, 6}}, naming_site(hint.text));
  });
  ui.space(6);
  // The strip spans the whole column, and the button takes the 200 at its left edge, in line with
  // the cards.
  const Rect button = Rect::anchored(next_strip(ui, 38, 0).min, {200, 38}, LEFT_TOP);
  return button_at(ui, button, Id::of("gp_shop_set_up"), naming_site("Set Up on {site}"), {.fill = RUST}).clicked();
}

void paint_product_art(Ui& ui, const Rect& art, bool is_role) {
  paint_gradient_rect(ui, art, 8, {78, 93, 232, 255}, {168, 92, 230, 255});
  paint_icon(ui.painter(), art.center(), is_role ? icons::PERSON : icons::DOWNLOAD, 34, palette::WHITE);
  const std::string_view kind = i18n::translate(is_role ? "ROLE" : "DOWNLOAD");
  const FontSpec font = fonts::bold(10.5f);
  // Sized from the caption in the font it is painted in, plus 6 on either side and 3 above and
  // below, so a longer translation widens the tag.
  const Rect tag = Rect::anchored(art.min + Vec2{8, 8}, caption_size(ui.painter(), kind, font) + Vec2{12, 6}, LEFT_TOP);
  ui.painter().rect(tag, CornerRadii::same(4), palette::black(110));
  ui.painter().text(tag.center(), CENTER, kind, font, palette::WHITE);
}

bool draw_product(Ui& ui, const Rect& card, Id id, const ShopListing& product) {
  const auto& colours = palette::current();
  const std::string_view name = product.name ? *product.name : i18n::translate("Product");
  // The whole card is one button. "View" further down is only painted and lights up with the card,
  // so it needs no response of its own.
  const Response area = ui.interact(card, id, Sense::clicks());
  area.hand().describe(WidgetNode::Button, name);
  area.tooltip(naming_site("Opens the shop on {site}"));
  paint_card(ui, card, is_lit(area) ? colours.bg_secondary_alt : colours.bg_secondary);
  paint_product_art(ui, {card.min + Vec2{10, 10}, {card.max.x - 10, card.min.y + 130}}, product.grants_role);
  paint_line(ui, card.min + Vec2{14, 150}, name, fonts::bold(16), colours.header_primary, card.width() - 28);
  // Stops 38 above the card's lower edge, where the price and "View" go. On a card 250 high, that
  // leaves 250 - 164 - 38 = 48 for the description.
  paint_text_block(ui, {card.min + Vec2{14, 164}, card.max - Vec2{14, 38}},
                   text::first_characters(product.description, 140));
  // Without a price the space stays empty, but the card still opens the shop. The width less 106
  // ends the price 8 before "View": 14 of margin on the left, 84 from the button to the right
  // edge, and 8 between.
  if (product.price)
    paint_line(ui, {card.min.x + 14, card.max.y - 22},
               format::price({*product.price, product.currency, product.decimals}), fonts::bold(15),
               colours.header_primary, card.width() - 106);
  const Rect view{card.max - Vec2{84, 36}, card.max - Vec2{12, 8}};
  ui.painter().rect(view, CornerRadii::same(6), RUST.when(is_lit(area)));
  ui.painter().text(view.center(), CENTER, i18n::translate("View"), fonts::bold(13), palette::WHITE);
  return area.clicked();
}

}

void draw_shop_page(App& app, Ui& ui, Snowflake id) {
  const Guild* guild = store::guild(app.store(), id);
  if (!guild) return;
  ui.space(24);
  const Rect banner = next_strip(ui, 150, 16);
  paint_banner(ui, banner);
  // Loaded after the banner is painted, so the banner is there even when the function returns at
  // the next line.
  const auto shop = app::load(app, routes::server_shop(id));
  if (not_loaded(ui, shop)) return;
  const std::span<const ShopListing> listings = shop->listings;
  paint_notice(ui, next_strip(ui, 92, 20), notice_lines(app, *guild, !listings.empty()));

  // Gathered during drawing and acted on after the last card, so the page is drawn in full and
  // opens the site at most once in a frame.
  bool opens_site = false;
  // `&&` keeps the hints from being drawn for those who can't manage the server. For products, the
  // columns are as many as leave each card at least 260 wide: a banner of 920 gives (920 + 14) /
  // 274, cut to 3. The lower bound of 1 covers narrow pages, where draw_grid could not work with
  // 0.
  if (listings.empty())
    opens_site = can_manage(app, id) && draw_first_products(ui, banner.width());
  else
    draw_grid(ui, listings.size(), size_t(std::max((banner.width() + GAP) / 274, 1.f)), 250,
              [&](size_t i, const Rect& card) {
                // `|=` calls draw_product in any case, so the cards after a clicked one don't
                // vanish for a frame.
                opens_site |= draw_product(ui, card, Id::of("gp_product", i), listings[i]);
              });
  ui.space(40);
  if (opens_site) ui.ctx().open_url(fmt::format("{}/channels/{}/shop", discord::addresses::WEB, to_string(id)));
}

void draw_unpublished_notice(App& app, Ui& ui, const Rect& room, Snowflake guild) {
  const auto shop = app::load(app, routes::server_shop(guild));
  // Nothing is drawn until the listings are there, once there is a product, or for those who can't
  // manage the server.
  if (!shop || !shop->listings.empty() || !can_manage(app, guild)) return;
  const Colour colour = palette::current().text_muted;
  const Vec2 left{room.min.x, room.center().y};
  paint_icon(ui.painter(), left + Vec2{16, 0}, icons::HIDDEN, 12, colour);
  // The width less 38 accounts for the 28 that the icon takes on the left and the 10 between the
  // text and the outline on the right.
  const Rect text =
      paint_fitted_caption(ui, left + Vec2{28, 0}, LEFT_CENTER,
                           i18n::translate("Your members can't see this page until a product is published."),
                           fonts::plain(12.5f), colour, room.width() - 38);
  // Comes last because the outline's width follows from the caption as painted. Its fill is left
  // empty, since it lies over the text.
  ui.painter().rect({left - Vec2{0, 13}, {text.max.x + 10, left.y + 13}}, CornerRadii::same(6), {},
                    {1, palette::faint(31)});
}

}
