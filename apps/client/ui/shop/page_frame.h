#pragma once

#include <cstddef>
#include <string_view>

#include "app/home_page_answers.h"
#include "discord/routes/commerce.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/names.h"

// What the Nitro, Shop and Quests pages have in common.
namespace ui::shop {

using namespace discord::commerce;

inline constexpr float GAP = 16;  // between cards

struct Page {
  const char* icon;
  const char* title;
  float margin = 24;
};

// `header` follows the title in its row; `contents` scroll below.
void draw_page(Ui&, const Page&, Body header, Body contents);

struct Grid {
  Grid(float width, size_t columns);
  static Grid fitting(float width, float narrowest_card);

  float width;
  size_t columns;
  float card_width;
};

// Takes the room of all cards, and draws those in sight and a row more, so that Tab can go on there.
void draw_grid(Ui&, const Grid&, size_t cards, float card_height, FunctionRef<void(const Rect&, size_t card)>);

void paint_card(Painter&, const Rect&, bool is_lit = false);
void draw_orb_balance(App&, Ui&);  // at the right end of a header; nothing while it is unknown

Response banner_button(Ui&, const Rect&, const Caption&, Colour ink);  // white, for a coloured ground

Colour nitro_pink();
inline constexpr Colour NITRO_PINK_FAINT{46, 21, 45, 46};

void open_on_site(Ui&, std::string_view path);

}
