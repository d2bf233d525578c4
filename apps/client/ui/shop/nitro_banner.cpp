/*
 * Draws a banner with the user's subscription, or with an offer if there is none, and one button
 * that opens the matching page on the site. `draw_nitro_banner` first settles the layout from the
 * width, then hands a corner and a text width to one of two painters, and places the button last.
 * `plan_name` and `renewal_line` turn the subscription into texts and fall back to general ones
 * when data is lacking.
 */
#include "ui/shop/nitro_banner.h"

#include <algorithm>

#include "discord/addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/shop/page_frame.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/tooltips.h"

namespace ui::shop {
namespace {

constexpr struct Plan {
  uint64_t id;
  std::string_view name;
} PLANS[] = {
    {511651880837840896, "Nitro Monthly"},         {511651885459963904, "Nitro Yearly"},
    {511651871736201216, "Nitro Classic Monthly"}, {511651876987469824, "Nitro Classic Yearly"},
    {978380692553465866, "Nitro Basic Monthly"},   {1024422698568122368, "Nitro Basic Yearly"},
};

constexpr Colour VIOLET{83, 58, 181, 255}, MAGENTA{180, 58, 168, 255};
constexpr Colour BRIGHT{230, 230, 230, 230}, QUIET{190, 190, 190, 190};
constexpr float MARGIN = 24;

// `corner` is at the top edge of the banner, so the heights count from there. The last line, at
// 86, is left out when the start date can't be read.
void paint_subscription(Ui& ui, Vec2 corner, float width, const Subscription& subscription) {
  paint_line(ui, corner + Vec2{0, 32}, plan_name(subscription), fonts::bold(22), palette::WHITE, width);
  paint_line(ui, corner + Vec2{0, 62}, renewal_line(subscription), fonts::plain(15), BRIGHT, width);
  const auto since = format::unix_ms_of(subscription.created_at);
  if (!since) return;
  const std::string line = i18n::translate_format("Subscriber since {date}",
                                                  {{"date", format::date(*since, format::DateLength::MonthAndYear)}});
  paint_line(ui, corner + Vec2{0, 86}, line, fonts::plain(13), QUIET, width);
}

void paint_offer(Ui& ui, Vec2 corner, float width) {
  paint_fitted_caption(ui, corner + Vec2{0, 40}, LEFT_CENTER, i18n::translate("Unleash more fun with Nitro"),
                       fonts::bold(22), palette::WHITE, width);
  const std::string_view perks = i18n::translate("Bigger uploads, custom emoji everywhere, HD streaming and more.");
  ui.painter().galley(corner + Vec2{0, 63}, ui.painter().layout(perks, fonts::plain(14), BRIGHT, width), BRIGHT);
}

}

// Goes by the first item alone. Without items the id is 0, which isn't in the table, so that case
// and an unknown plan both give "Nitro". The view points to a literal and stays valid.
std::string_view plan_name(const Subscription& subscription) {
  const uint64_t id = subscription.items.empty() ? 0 : subscription.items[0].plan_id.value;
  const auto plan = std::ranges::find(PLANS, id, &Plan::id);
  return plan == std::end(PLANS) ? "Nitro" : plan->name;
}

std::string renewal_line(const Subscription& subscription) {
  constexpr uint8_t CANCELLED = 3;
  const auto end = format::unix_ms_of(subscription.current_period_end);
  if (!end) return std::string(i18n::translate("Active"));
  // Either sign is enough: a cancelled subscription may still run until the end of its period.
  const bool ends = !subscription.canceled_at.empty() || subscription.status == CANCELLED;
  return i18n::translate_format(ends ? "Ends on {date}" : "Renews on {date}",
                                {{"date", format::date(*end, format::DateLength::Long)}});
}

void draw_nitro_banner(Ui& ui, const Subscription* subscription, float width) {
  constexpr float HEIGHT = 120, NARROWEST_TEXT = 300;
  const Vec2 button{subscription ? 190.f : 140.f, 40};
  const float beside = width - button.x - 2 * MARGIN - GAP;
  // With a subscription the button is 190 wide, so the texts get the width less 238 and GAP. The
  // button therefore moves below them when the banner is narrower than 538 plus GAP; for the
  // offer, with 140, it is 488 plus GAP.
  const bool is_stacked = beside < NARROWEST_TEXT;  // the button is below the texts
  const Rect banner = ui.allocate({width, is_stacked ? HEIGHT + 48 : HEIGHT}).rect;
  paint_gradient_rect(ui, banner, 12, VIOLET, MAGENTA);

  const Vec2 corner = banner.min + Vec2{MARGIN, 0};
  const float text_width = is_stacked ? width - 2 * MARGIN : beside;
  subscription ? paint_subscription(ui, corner, text_width, *subscription) : paint_offer(ui, corner, text_width);

  // Stacked, the banner is 168 high and the button takes 108 to 148 from the top, clear of the
  // last text line at 86.
  const Rect place = is_stacked ? Rect::anchored({corner.x, banner.max.y - 20}, button, LEFT_BOTTOM)
                                : Rect::anchored({banner.max.x - MARGIN, banner.center().y}, button, RIGHT_CENTER);
  const Response action = banner_button(ui, place, subscription ? "Manage Subscription" : "Get Nitro", VIOLET);
  tooltip(action, i18n::translate_format("Opens on {host}", {{"host", discord::addresses::WEB_HOST}}));
  if (action.clicked()) open_on_site(ui, subscription ? "/settings/subscriptions" : "/nitro");
}

}
