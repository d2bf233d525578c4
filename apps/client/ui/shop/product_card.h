#pragma once

#include "discord/commerce/shop.h"
#include "discord/model/user.h"
#include "ui/widgets/names.h"

namespace ui::shop {

struct Shopper {
  const User& user;  // tries everything on
  bool has_nitro = false;
};

inline constexpr float PRODUCT_TEXT_HEIGHT = 92;  // a card is that much higher than wide

// True when it was clicked.
bool draw_product_card(Ui&, const Rect&, Id, const discord::commerce::ShopProduct&, const Shopper&);

}
