/*
 * Turns the catalogue's state into the words, price and button of a card, without drawing
 * anything. Both card builders classify SKUs through classify_powerup_sku and share the helpers
 * for status and cost. The card for badge packs merges the states of its packs into one first.
 */
#include "ui/boosts/perk_cards.h"

#include <algorithm>

#include <fmt/format.h>

#include "discord/addresses.h"
#include "text/format/time_texts.h"
#include "text/i18n.h"

namespace ui::boosts {
namespace {

using i18n::translate, i18n::translate_format;

// Members who cannot manage the server get a button that just shows the perk, whatever its state.
CardButton button_of(const BoostCatalogue& catalogue, const PowerUp& powerup, bool is_on) {
  if (!catalogue.can_manage) return powerup.is_level ? CardButton::ViewPerks : CardButton::ViewPerk;
  if (!is_on) return CardButton::Enable;
  const bool has_settings = !powerup.is_level && powerup.sku_id != sku::BETA_WITHOUT_SETTINGS;
  return has_settings ? CardButton::Configure : CardButton::ViewPerks;
}

std::string perk_status_text(const PerkState& state) {
  // An end date takes precedence over the other texts, even when the state does not count as on.
  if (state.ends_at)
    return translate_format("Expires {date}",
                            {{"date", format::date(*state.ends_at, format::DateLength::DayAndMonth)}});
  if (!state.is_on()) return {};
  return std::string(translate(state.kind == PerkState::IncludedInLevel3 ? "Included in Level 3" : "Enabled"));
}

}

// The card points to `powerup`, which must outlive it.
PerkCard powerup_card(const BoostCatalogue& catalogue, const PowerUp& powerup) {
  const PerkState state = classify_powerup_sku(catalogue, powerup.sku_id);
  const CardButton button = button_of(catalogue, powerup, state.is_on());
  return {.powerup = &powerup,
          .title = perk_title(powerup),
          .description = perk_description(powerup),
          .image = powerup.static_image_url,
          .cost = state.kind == PerkState::IncludedInLevel3 ? "" : cost_label(powerup.boost_price),
          .status = perk_status_text(state),
          .button = button,
          .blocked_reason = button == CardButton::Enable ? blocked_reason(catalogue, powerup) : "",
          .is_on = state.is_on(),
          .is_expiring = state.ends_at.has_value()};
}

PerkCard badge_packs_card(const BoostCatalogue& catalogue) {
  constexpr std::string_view PICTURE = "8dd1f75ba9ef2e0587c9963de0964edc7577f98385e85372e9dc600d353dd3b1";
  PerkState all;
  // Without packs, `lowest` starts at 0, so the label does not show UINT32_MAX.
  uint32_t spent = 0, total = 0, lowest = catalogue.badge_packs.empty() ? 0 : UINT32_MAX;
  for (const PowerUp* pack : catalogue.badge_packs) {
    const PerkState state = classify_powerup_sku(catalogue, pack->sku_id);
    if (state.is_on()) all.kind = PerkState::Active;
    // Packs that are on for another reason than Active add nothing to the sum.
    if (state.kind == PerkState::Active) spent += pack->boost_price;
    // The card shows the earliest end date among the packs.
    if (state.ends_at && (!all.ends_at || state.ends_at < all.ends_at)) all.ends_at = state.ends_at;
    total += pack->boost_price;
    lowest = std::min(lowest, pack->boost_price);
  }
  const bool has_tag = has_feature(catalogue.guild, "GUILD_TAGS");
  // With packs at 3, 3 and 5 and none on, the cost reads "3+ Boosts", as 3 < 11. With one of the
  // first two active it reads "3 Boosts". A single pack gets no plus, since its price equals the
  // total.
  return {.title = translate("Server Tag Badge Packs"),
          .description = translate("Stand out with special, themed badge packs for your Server Tag."),
          .image = fmt::format("{}/assets/content/{}.png", discord::addresses::MEDIA, PICTURE),
          .cost = all.is_on() ? cost_label(spent) : cost_label(lowest, lowest < total),
          .status = perk_status_text(all),
          .button = CardButton::ViewPacks,
          .blocked_reason = std::string(has_tag ? "" : translate("You must activate the Server Tag perk first")),
          .is_on = all.is_on() && !all.ends_at,
          .is_expiring = all.ends_at.has_value()};
}

std::string cost_label(uint32_t cost, bool or_more) {
  // Just 1 takes the singular, so 0 reads "0 Boosts".
  if (or_more) return translate_format(cost == 1 ? "{cost}+ Boost" : "{cost}+ Boosts", {{"cost", cost}});
  return translate_format(cost == 1 ? "{cost} Boost" : "{cost} Boosts", {{"cost", cost}});
}

std::string blocked_reason(const BoostCatalogue& catalogue, const PowerUp& powerup) {
  const PowerUp* needed = missing_prerequisite(catalogue, powerup);
  return needed ? translate_format("You need to activate {title} first.", {{"title", perk_title(*needed)}}) : "";
}

}
