/*
 * Builds two settings pages from the account's billing data: the subscriptions, as cards, and the
 * past payments, as rows. Both load their list while drawing and stop early until it is there.
 * Statuses arrive as numbers, which draw_status looks up in a table for the text and colour, while
 * plan names come from a table of ids.
 */
#include "discord/routes/billing.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "text/format/time_texts.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::settings {
namespace {

using discord::commerce::Payment, discord::commerce::Subscription;
using palette::Palette;

// The colour is a pointer to a palette member rather than a fixed colour, so it is looked up in
// the current palette at drawing time. An empty text means that nothing is drawn.
struct Status {
  const char* text = "";
  Colour Palette::* colour = &Palette::text_muted;
};

// The service's numbers for a status are places in these tables.
constexpr Status PAYMENT_STATUSES[] = {
    {"Pending Payment"},  {}, {"Failed", &Palette::danger_text}, {"Reversed", &Palette::danger_text}, {"Refunded"},
    {"Cancelled Payment"}};
// Places matter: number 3 is "Cancelled Subscription", so an entry added or moved in the middle
// would mislabel those after it.
constexpr Status SUBSCRIPTION_STATUSES[] = {{"Payment overdue", &Palette::danger_text},
                                            {"Active", &Palette::green_text},
                                            {"Payment overdue", &Palette::danger_text},
                                            {"Cancelled Subscription"},
                                            {"Ended"},
                                            {"Inactive"},
                                            {"On hold", &Palette::danger_text}};
// Must stay the place of "Active" in the table above.
constexpr uint8_t ACTIVE = 1;

struct Plan {
  uint64_t id;
  const char* name;
};
// Several ids share one name, so the search goes by id.
constexpr Plan PLANS[] = {
    {511651880837840896, "Nitro"},         {511651885459963904, "Nitro"},        {511651871736201216, "Nitro Classic"},
    {511651876987469824, "Nitro Classic"}, {978380692553465866, "Nitro Basic"},  {1024422698568122368, "Nitro Basic"},
    {590665532894740483, "Server Boost"},  {590665538238152709, "Server Boost"},
};

// A number past the table's end counts as blank: with six payment statuses, 6 draws nothing, and
// neither does 1, whose entry is empty.
void draw_status(Ui& ui, std::span<const Status> statuses, uint8_t number, const FontSpec& font) {
  const Status status = number < statuses.size() ? statuses[number] : Status{};
  if (*status.text) label(ui, status.text, font, palette::current().*status.colour);
}

// A timestamp that can't be read gives an empty text, which the subscription card takes as a sign
// to leave the line out.
std::string date_of(std::string_view timestamp) {
  const auto instant = format::unix_ms_of(timestamp);
  return instant ? format::date(*instant) : "";
}

// The first item with a known plan names the whole subscription; without one, a general word
// stands in.
const char* name_of(const Subscription& subscription) {
  for (const auto& item : subscription.items)
    if (const Plan* plan = std::ranges::find(PLANS, item.plan_id.value, &Plan::id); plan != std::end(PLANS))
      return plan->name;
  return "Subscription";
}

void subscription_card(Ui& ui, const Subscription& subscription) {
  const auto& colours = palette::current();
  ui.row([&](Ui& ui) {
    label(ui, name_of(subscription), fonts::medium(16), colours.header_primary);
    // Laid out from the right, so the status sits at the card's far edge, opposite the name.
    ui.with_layout(Layout::row_from_right(),
                   [&](Ui& ui) { draw_status(ui, SUBSCRIPTION_STATUSES, subscription.status, fonts::medium(14)); });
  });
  // An active subscription that has been cancelled still runs to the end of its period, so it
  // reads "Ends on" rather than "Renews on".
  const bool renews = subscription.status == ACTIVE && subscription.canceled_at.empty();
  ui.spacing().y = 4;
  if (const std::string end = date_of(subscription.current_period_end); !end.empty())
    label(ui, i18n::translate_format(renews ? "Renews on {end}" : "Ends on {end}", {{"end", end}}), fonts::plain(14),
          colours.text_normal);
  if (const std::string since = date_of(subscription.created_at); !since.empty())
    note(ui, i18n::translate_format("Subscribed since {since}", {{"since", since}}));
}

void draw_subscriptions(App& app, Ui& ui) {
  const auto subscriptions = settings_frame::load(app, routes::subscriptions_with_gifts());
  // Guards the reads below, which need a loaded list.
  if (not_loaded(ui, subscriptions)) return;
  if (subscriptions->empty()) description(ui, "You have no subscriptions.");
  for (const Subscription& subscription : *subscriptions)
    card(ui, [&](Ui& ui) { subscription_card(ui, subscription); });
}

void draw_payments(App& app, Ui& ui) {
  const auto payments = settings_frame::load(app, routes::payments());
  if (not_loaded(ui, payments)) return;
  if (payments->empty()) description(ui, "You have no past payments.");
  for (const Payment& payment : *payments)
    setting_row(ui, payment.description.empty() ? Caption("Payment") : payment.description, date_of(payment.created_at),
                [&](Ui& ui) {
                  // Currencies differ in their decimals: the dollar has two, the yen none. The
                  // amount can't be shown correctly without them.
                  const uint32_t decimals = discord::commerce::decimals_of(payment.currency);
                  label(ui, format::price({payment.amount, payment.currency, decimals}), fonts::medium(15),
                        palette::current().header_primary);
                  ui.space(8);
                  draw_status(ui, PAYMENT_STATUSES, payment.status, fonts::plain(13));
                });
}

constexpr settings_frame::Section BILLING_SECTIONS[] = {{"Transaction History", draw_payments}};

}

// Draws itself without a titled section, unlike Billing below.
constexpr settings_frame::Page SUBSCRIPTIONS_PAGE{
    .key = "SUBSCRIPTIONS", .title = "Subscriptions", .icon = icons::NITRO, .draw = draw_subscriptions};
constexpr settings_frame::Page BILLING_PAGE{
    .key = "BILLING", .title = "Billing", .icon = icons::DOCUMENT, .sections = BILLING_SECTIONS};

}
