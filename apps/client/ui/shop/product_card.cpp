#include "ui/shop/product_card.h"

#include <algorithm>
#include <string>

#include "base/text/characters.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "ui/shop/page_frame.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"
#include "ui/widgets/whole_image.h"

namespace ui::shop {
namespace {

using namespace collectible_type;

constexpr struct Kind {
  uint32_t type;
  const char* name;
} KINDS[] = {{BUNDLE, "Bundle"},
             {DECORATION, "Avatar Decoration"},
             {EFFECT, "Profile Effect"},
             {NAMEPLATE, "Nameplate"},
             {FRAME, "Profile Frame"}};

const char* kind_name(const ShopProduct& product) {
  const auto kind = std::ranges::find(KINDS, product.type, &Kind::type);
  return kind == std::end(KINDS) ? "Collectible" : kind->name;
}

// Empty: it has no price for that group of buyers.
std::string price_for(const ShopProduct& product, const char* group) {
  const auto price = product.prices.find(group);
  if (price == product.prices.end() || price->second.country_prices.prices.empty()) return {};
  return format::price(price->second.country_prices.prices[0]);
}

void paint_decoration(Ui& ui, const Rect& square, const std::string& picture, const User& user) {
  paint_avatar(ui, Rect::around(square.center(), square.size() / 2), user);
  paint_whole_image(ui, Rect::around(square.center(), square.size() * 0.6f), picture);
}

void paint_nameplate(Ui& ui, const Rect& square, const std::string& picture, const User& user) {
  const Rect strip = Rect::around(square.center(), {square.width() - 16, 44});
  // A nameplate fades out to the left, where the white name must still be readable.
  ui.painter().rect(strip, CornerRadii::same(6), {43, 41, 48, 255});
  paint_image_fit(ui, strip, picture, CornerRadii::same(6));
  const Rect avatar = Rect::around({strip.min.x + 24, strip.center().y}, {28, 28});
  paint_avatar(ui, avatar, user);
  paint_line(ui, {avatar.max.x + 8, strip.center().y}, display_name(user), fonts::bold(14), palette::WHITE,
             strip.max.x - avatar.max.x - 16);
}

void paint_preview(Ui& ui, const Rect& square, const ShopProduct& product, const User& user) {
  const auto& colours = palette::current();
  ui.painter().rect(square, CornerRadii::same(8), colours.bg_tertiary);
  for (const ShopItem& item : product.items) {
    const std::string picture = image_url(item);
    if (picture.empty()) continue;
    if (item.type == DECORATION) return paint_decoration(ui, square, picture, user);
    if (item.type == NAMEPLATE) return paint_nameplate(ui, square, picture, user);
    paint_image_fit(ui, square, picture, CornerRadii::same(8));
    return;
  }
  paint_icon(ui.painter(), square.center(), icons::SHOP, 28, colours.interactive_muted);
}

void paint_prices(Painter painter, Vec2 left, const ShopProduct& product, bool has_nitro) {
  constexpr char EVERYBODY[] = "0", WITH_NITRO[] = "4";
  const auto& colours = palette::current();
  const std::string standard = price_for(product, EVERYBODY), reduced = price_for(product, WITH_NITRO);
  if (standard.empty()) return;
  const std::string& own = has_nitro && !reduced.empty() ? reduced : standard;
  left.x = painter.text(left, LEFT_CENTER, own, fonts::bold(14), colours.header_primary).max.x + 8;
  if (reduced.empty()) return;
  if (has_nitro) {
    const Rect struck = painter.text(left, LEFT_CENTER, standard, fonts::plain(12), colours.text_muted);
    painter.segment(left, {struck.max.x, left.y}, {1, colours.text_muted});
  } else {
    painter.text(left, LEFT_CENTER, i18n::translate_format("{price} with Nitro", {{"price", reduced}}),
                 fonts::plain(12), nitro_pink());
  }
}

}

bool draw_product_card(Ui& ui, const Rect& card, Id id, const ShopProduct& product, const Shopper& shopper) {
  const Response response = ui.interact(card, id, Sense::clicks());
  response.hand().describe(WidgetNode::Link, product.name);
  if (!ui.is_visible(card)) return response.clicked();

  const auto& colours = palette::current();
  const float side = card.width();
  paint_card(ui.painter(), card, is_lit(response));
  paint_preview(ui, Rect::from_size(card.min, {side, side}).grown(-8), product, shopper.user);
  const Vec2 below = card.min + Vec2{12, side};
  paint_line(ui, below + Vec2{0, 10}, product.name, fonts::bold(15), colours.header_primary, side - 24);
  paint_fitted_caption(ui, below + Vec2{0, 30}, LEFT_CENTER, i18n::translate(kind_name(product)), fonts::plain(12),
                       colours.text_muted, side - 24);
  paint_prices(ui.painter_at(card.grown(-12, 0)), below + Vec2{0, 54}, product, shopper.has_nitro);
  if (const std::string_view summary = text::trim(product.summary); !summary.empty()) tooltip(response, summary);
  return response.clicked();
}

}
