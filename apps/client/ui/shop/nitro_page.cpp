#include <algorithm>
#include <chrono>

#include "store/store.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/shop/nitro_banner.h"
#include "ui/shop/page_frame.h"
#include "ui/shop/pages.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::shop {
namespace {

constexpr struct Perk {
  const char *icon, *title, *description;
} PERKS[] = {
    {icons::EMOJI, "Custom Emoji Anywhere", "Use custom and animated emoji in every server and DM."},
    {icons::PALETTE, "Profile Themes & Banners",
     "Personalise your profile with colours, a banner and an animated avatar."},
    {icons::UPLOAD, "Bigger Uploads", "Share files up to 500MB."},
    {icons::CAMERA, "HD Video & Streaming", "Stream at up to 4K and 60fps."},
    {icons::NITRO, "2 Server Boosts", "Boost your favourite servers, plus 30% off extra Boosts."},
    {icons::STAR_OUTLINE, "Super Reactions", "Unlimited Super Reactions with burst animations."},
    {icons::BUBBLE, "Longer Messages", "Send messages up to 4,000 characters."},
    {icons::GAME, "Shop Discounts & Bonus Orbs", "Member prices in the Shop and extra Orbs from Quests."},
};

const char* greeting() {
  using namespace std::chrono;
  const local_seconds now = format::to_local(format::now_ms()).value_or(local_seconds());
  const seconds time = now - floor<days>(now);
  if (time < 5h || time >= 18h) return "GOOD EVENING,";
  return time < 12h ? "GOOD MORNING," : "GOOD AFTERNOON,";
}

void draw_user(Ui& ui, const User& me) {
  constexpr float AVATAR = 48, TEXT_LEFT = AVATAR + 16;
  const Rect row = ui.allocate({ui.available_width(), AVATAR}).rect;
  const Rect avatar = Rect::from_size(row.min, {AVATAR, AVATAR});
  paint_avatar(ui, avatar, me, {.moving = true});
  paint_avatar_decoration(ui, avatar, me, true);
  paint_line(ui, {row.min.x + TEXT_LEFT, row.center().y}, display_name(me), fonts::bold(28),
             palette::current().header_primary, row.width() - TEXT_LEFT);
}

void draw_subscription(App& app, Ui& ui, float width) {
  const auto subscriptions = app::load_subscriptions(app);
  if (not_loaded(ui, subscriptions, {.failure = "Couldn't load your subscription: {e}"})) return;
  const auto nitro = std::ranges::find(*subscriptions, app::NITRO_SUBSCRIPTION, &Subscription::type);
  draw_nitro_banner(ui, nitro == subscriptions->end() ? nullptr : &*nitro, width);
}

struct PerkTexts {
  GalleyRef title, description;

  PerkTexts(Ui& ui, const Perk& perk, float tile_width) {
    const auto lay_out = [&](const char* text, const FontSpec& font, Colour colour) {
      return ui.painter().layout(i18n::translate(text), font, colour, tile_width - 32);
    };
    title = lay_out(perk.title, fonts::bold(15), palette::current().header_primary);
    description = lay_out(perk.description, fonts::plain(13), palette::current().text_muted);
  }
  float height() const { return title->rect.height() + 4 + description->rect.height(); }
};

void draw_perks(Ui& ui, float width) {
  constexpr float TEXT_TOP = 63;
  const auto& colours = palette::current();
  const Grid grid = Grid::fitting(width, 240);
  float height = 132;
  for (const Perk& perk : PERKS)
    height = std::max(height, TEXT_TOP + PerkTexts(ui, perk, grid.card_width).height() + 12);
  draw_grid(ui, grid, std::size(PERKS), height, [&](const Rect& tile, size_t place) {
    const Perk& perk = PERKS[place];
    paint_card(ui.painter(), tile);
    ui.painter().circle(tile.min + Vec2{34, 34}, 18, NITRO_PINK_FAINT);
    paint_icon(ui.painter(), tile.min + Vec2{34, 34}, perk.icon, 17, nitro_pink());
    const PerkTexts texts(ui, perk, tile.width());
    const Vec2 corner = tile.min + Vec2{16, TEXT_TOP};
    ui.painter().galley(corner, texts.title, colours.header_primary);
    ui.painter().galley(corner + Vec2{0, texts.title->rect.height() + 4}, texts.description, colours.text_muted);
  });
}

void draw_orb_buttons(App& app, Ui& ui) {
  const auto way_to = [&](Ui& ui, app::HomePage page, const char* caption) {
    if (button(ui, caption, {.min_size = {64, 38}}).clicked())
      app.later([page](App& app) { app::open_home_page(app, page); });
  };
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    way_to(ui, app::HomePage::Shop, "Spend Orbs in the Shop");
    way_to(ui, app::HomePage::Quests, "Earn Orbs with Quests");
  });
}

void draw_gift_button(Ui& ui) {
  ui.sized(ui.available(), Layout::row_from_right(), [](Ui& ui) {
    if (button(ui, "Gift Nitro", {.kind = ButtonKind::Neutral, .min_size = {64, 32}}).clicked())
      open_on_site(ui, "/nitro");
  });
}

}

void draw_nitro_page(App& app, Ui& ui) {
  constexpr float WIDEST = 760;
  draw_page(
      ui, {.icon = icons::NITRO, .title = "Nitro", .margin = 32}, [](Ui& ui) { draw_gift_button(ui); },
      [&](Ui& ui) {
        const Colour heading = palette::current().header_primary;
        const float width = std::min(ui.available_width(), WIDEST);
        ui.space(28);
        label(ui, greeting(), fonts::bold(34), heading);
        ui.space(10);
        if (const auto& me = app.store()->me) draw_user(ui, *me);
        ui.space(24);
        draw_subscription(app, ui, width);
        ui.space(32);
        label(ui, "YOUR NITRO PERKS", fonts::bold(22), heading);
        ui.space(14);
        draw_perks(ui, width);
        ui.space(12);
        draw_orb_buttons(app, ui);
        ui.space(28);
      });
}

}
