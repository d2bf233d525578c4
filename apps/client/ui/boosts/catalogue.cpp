/*
 * Works out what a server can buy with its boosts, what it has, and how many boosts are spent or
 * free. make_catalogue sorts the listed power-ups, or a built-in list, into levels, perks and
 * badge packs, and the other functions read the result. classify_powerup_sku decides whether
 * something is on, and the sums and warnings build on it. Prices come from the listing where perks
 * are counted one by one, but from the tables here where only a tier or a feature name is known.
 */
#include "ui/boosts/catalogue.h"

#include <algorithm>
#include <span>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "discord/addresses.h"
#include "text/format/local_time.h"
#include "text/format/service_labels.h"
#include "text/i18n.h"

namespace ui::boosts {
namespace {

using discord::model::Guild;

// This order is also the order of the packs in the catalogue, whatever order the listing has.
constexpr Snowflake BADGE_PACKS[] = {sku::CRAWLIES_PACK, sku::PETS_PACK, sku::PLANT_PACK, sku::FLEX_PACK};

// One row serves several uses: it stands in for a missing listing, gives the price of a feature,
// and holds the English texts by which perk_title and perk_description find a translation.
struct KnownPowerUp {
  Snowflake sku;
  const char* title;
  uint32_t price;
  // The sku that has to be on before this one can be enabled, as Level 1 for Level 2.
  std::optional<Snowflake> needs{};
  std::string_view boost_feature{};  // none: it is a level
  const char* description = "";
  std::string_view picture{};
};
// clang-format off
constexpr KnownPowerUp KNOWN[] = {
    {sku::LEVELS[0], "Level 1", 2},
    {sku::LEVELS[1], "Level 2", 5, sku::LEVELS[0]},
    {sku::LEVELS[2], "Level 3", 7, sku::LEVELS[1]},
    {sku::SERVER_TAG, "Server Tag", 3, {}, "GUILD_TAGS",
     "Let your members represent your server everywhere on Discord.",
     "478ce7fb9a64e4d6c4792c82d93f724c2aa0444ac2dfc3e2dfdf43dd11a39c79"},
    {sku::ROLE_STYLES, "Enhanced Role Styles", 3, {}, "ENHANCED_ROLE_COLORS",
     "Make certain roles stand out with animated, vibrant gradients.",
     "93c84331a5f11ba05946bce6fb4f85594d98cb52c8452e9b6869291da41cf62c"},
    {sku::PETS_PACK, "Pets Badge Pack", 3, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_PETS"},
    {sku::FLEX_PACK, "Flex Badge Pack", 5, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_FLEX"},
    {sku::PLANT_PACK, "Plant Badge Pack", 3, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_PLANT"},
    {sku::CRAWLIES_PACK, "Creepy Crawlies Badge Pack", 2, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_CREEPY_CRAWLIES"},
};
// clang-format on
constexpr uint32_t BOOSTS_FOR_TIER[] = {0, 2, 7, 14};

std::span<const PowerUp> default_catalogue() {
  // Built on the first call and then kept for good, because catalogues hold pointers to its
  // elements.
  static const std::vector<PowerUp> all = [] {
    std::vector<PowerUp> made;
    for (const KnownPowerUp& known : KNOWN) {
      const std::string picture = fmt::format("{}/assets/content/{}.png", discord::addresses::MEDIA, known.picture);
      made.push_back({known.sku, known.title, known.description, known.price, known.needs,
                      known.picture.empty() ? "" : picture, known.boost_feature.empty()});
    }
    return made;
  }();
  return all;
}

// All badge packs share one card, a null among the perks. It follows the Server Tag, or takes the place of the first
// pack where no Server Tag is listed.
void group_perks(BoostCatalogue& catalogue, std::span<const PowerUp> listed) {
  auto& perks = catalogue.perks;
  // Goes through the packs, not the listing, to get them in the order of BADGE_PACKS. The pointers
  // lead into the listing, which has to outlive the catalogue.
  for (const Snowflake pack : BADGE_PACKS)
    if (const auto found = std::ranges::find(listed, pack, &PowerUp::sku_id); found != listed.end())
      catalogue.badge_packs.push_back(&*found);
  const bool has_tag = std::ranges::count(listed, sku::SERVER_TAG, &PowerUp::sku_id);
  // Without any pack the card counts as placed already, so no null is added.
  bool is_group_placed = catalogue.badge_packs.empty();
  for (const PowerUp& perk : listed) {
    if (perk.is_level) continue;
    // A pack isn't added by itself. LEADING_BETA goes to the front wherever it is listed, the
    // others keep their order: Server Tag, Role Styles and LEADING_BETA become LEADING_BETA,
    // Server Tag, the null for the packs, Role Styles.
    if (!is_badge_pack(perk.sku_id))
      perks.insert(perk.sku_id == sku::LEADING_BETA ? perks.begin() : perks.end(), &perk);
    const bool leads_group = has_tag ? perk.sku_id == sku::SERVER_TAG : is_badge_pack(perk.sku_id);
    // Setting the flag while testing it lets only the first pack place the card when there is no
    // Server Tag.
    if (leads_group && !std::exchange(is_group_placed, true)) perks.push_back(nullptr);
  }
}

// Also false while the unlocked list isn't loaded; classify_powerup_sku tells that case apart
// itself.
bool is_unlocked(const BoostCatalogue& catalogue, Snowflake sku) {
  return catalogue.unlocked && catalogue.unlocked->ends_at.contains(sku);
}

std::optional<int64_t> end_of(const BoostCatalogue& catalogue, Snowflake sku) {
  // The check comes first because at() throws for a missing sku. No value means not loaded, not
  // unlocked, or no end that can be read.
  return is_unlocked(catalogue, sku) ? format::unix_ms_of(catalogue.unlocked->ends_at.at(sku)) : std::nullopt;
}

uint32_t cost_of_features(std::span<const std::string> features) {
  uint32_t sum = 0;
  // Going through the known rows counts a repeated feature once and ignores unknown ones:
  // GUILD_TAGS twice and the Flex pack make 3 + 5 = 8.
  for (const KnownPowerUp& known : KNOWN)
    if (!known.boost_feature.empty() && std::ranges::count(features, known.boost_feature)) sum += known.price;
  return sum;
}

uint32_t cost_of_unlocked_perks(const BoostCatalogue& catalogue) {
  uint32_t sum = 0;
  for (const auto* list : {&catalogue.perks, &catalogue.badge_packs})
    for (const PowerUp* perk : *list)
      if (perk && classify_powerup_sku(catalogue, perk->sku_id).kind == PerkState::Active) sum += perk->boost_price;
  return sum;
}

// The levels and perks that are about to end, the soonest first.
std::vector<std::string_view> ending_titles(const BoostCatalogue& catalogue) {
  std::vector<std::pair<int64_t, std::string_view>> ending;
  for (const auto* list : {&catalogue.levels, &catalogue.perks, &catalogue.badge_packs})
    for (const PowerUp* powerup : *list)
      if (const auto end = powerup ? end_of(catalogue, powerup->sku_id) : std::nullopt)
        ending.emplace_back(*end, perk_title(*powerup));
  // Pairs compare by end first, then by title, so perks that end at the same moment are in
  // alphabetical order.
  std::ranges::sort(ending);
  std::vector<std::string_view> titles;
  for (const auto& [end, title] : ending) titles.push_back(title);
  return titles;
}

}

// The guild is kept by reference and the unlocked list by pointer, so both have to outlive the
// result. A null list is passed on as it is, since not loaded and nothing unlocked are treated
// differently later.
BoostCatalogue make_catalogue(const Guild& guild, bool can_manage, const discord::commerce::PowerUpListings* listings,
                              const discord::commerce::UnlockedPowerUps* unlocked) {
  BoostCatalogue catalogue{guild, can_manage, unlocked};
  const std::span<const PowerUp> listed =
      listings && !listings->by_rising_sku.empty() ? listings->by_rising_sku : default_catalogue();
  // Levels stay in the order of the listing. cost_up_to_level adds them up by index, so it depends
  // on the lower levels coming first.
  for (const PowerUp& powerup : listed)
    if (powerup.is_level) catalogue.levels.push_back(&powerup);
  group_perks(catalogue, listed);
  return catalogue;
}

const PowerUp* find_powerup(const BoostCatalogue& catalogue, Snowflake sku) {
  for (const auto* list : {&catalogue.levels, &catalogue.perks, &catalogue.badge_packs})
    for (const PowerUp* powerup : *list)
      if (powerup && powerup->sku_id == sku) return powerup;
  return nullptr;
}

// Discord's text is compared with the known English titles. A match is translated, anything else
// is shown as it was sent. The view may point into the power-up, so it can't outlive it.
std::string_view perk_title(const PowerUp& powerup) {
  const auto known = std::ranges::find(KNOWN, powerup.summary, &KnownPowerUp::title);
  return known == std::end(KNOWN) ? powerup.summary : i18n::translate(known->title);
}

std::string_view perk_description(const PowerUp& powerup) {
  const auto known = std::ranges::find(KNOWN, powerup.description, &KnownPowerUp::description);
  return known == std::end(KNOWN) ? powerup.description : i18n::translate(known->description);
}

bool is_badge_pack(Snowflake sku) {
  return std::ranges::count(BADGE_PACKS, sku);
}

bool has_tier3_override(const Guild& guild) {
  return has_feature(guild, "PREMIUM_TIER_3_OVERRIDE");
}

// The order of the checks matters: what Level 3 or the override includes is reported as such even
// if it is also in the unlocked list, which keeps it out of the spent boosts.
PerkState classify_powerup_sku(const BoostCatalogue& catalogue, Snowflake id) {
  const size_t tier = format::boost_level(catalogue.guild);
  // The link comes with Level 3, so it ends when that level does.
  if (tier == 3 && id == sku::INVITE_LINK) return {PerkState::IncludedInLevel3, end_of(catalogue, sku::LEVELS[2])};
  if (has_tier3_override(catalogue.guild) && std::ranges::count(KNOWN, id, &KnownPowerUp::sku))
    return {PerkState::IncludedByOverride};
  if (is_unlocked(catalogue, id)) return {PerkState::Active, end_of(catalogue, id)};
  // Only until the list is loaded does the tier stand in for it: tier 2 makes Levels 1 and 2
  // active. Afterwards the list alone decides.
  if (!catalogue.unlocked && std::ranges::count(std::span(sku::LEVELS, tier), id)) return {PerkState::Active};
  return {};
}

const PowerUp* missing_prerequisite(const BoostCatalogue& catalogue, const PowerUp& powerup) {
  const auto needed = powerup.dependent_sku_id;
  // Null if nothing is needed, if it is already on, or if the catalogue doesn't list it.
  return needed && !classify_powerup_sku(catalogue, *needed).is_on() ? find_powerup(catalogue, *needed) : nullptr;
}

uint32_t total_boosts(const BoostCatalogue& catalogue) {
  return catalogue.guild.premium_subscription_count.value_or(0);
}

uint32_t committed_boosts(const BoostCatalogue& catalogue) {
  const Guild& guild = catalogue.guild;
  if (has_tier3_override(guild)) return guild.boost_features ? 0 : cost_of_unlocked_perks(catalogue);
  // The table holds running totals for the tiers 0 to 3, so the tier must not go beyond 3. Tier 1
  // with an unlocked Server Tag and Crawlies pack makes 2 + 3 + 2 = 7. The guild's own feature
  // list is preferred to the unlocked list.
  return BOOSTS_FOR_TIER[format::boost_level(guild)] +
         (guild.boost_features ? cost_of_features(*guild.boost_features) : cost_of_unlocked_perks(catalogue));
}

uint32_t available_boosts(const BoostCatalogue& catalogue) {
  const uint32_t total = total_boosts(catalogue);
  // More can be spent than there is, and the unsigned difference would wrap: 14 boosts with 19
  // spent leave 0.
  return total - std::min(total, committed_boosts(catalogue));
}

uint32_t cost_up_to_level(const BoostCatalogue& catalogue, size_t index) {
  // The index counts from 0 and the table from tier 0, hence the + 1. Index 1 gives 7, the same as
  // 2 + 5 from the built-in levels. Capping at 2 keeps a larger index inside the table.
  if (catalogue.levels.empty()) return BOOSTS_FOR_TIER[std::min<size_t>(index, 2) + 1];
  uint32_t sum = 0;
  for (size_t i = 0; i <= index && i < catalogue.levels.size(); ++i) sum += catalogue.levels[i]->boost_price;
  return sum;
}

std::string ending_perks_warning(const BoostCatalogue& catalogue, uint32_t persistent_boosts) {
  const auto titles = ending_titles(catalogue);
  const uint32_t spent = committed_boosts(catalogue);
  // This also keeps the subtraction below from wrapping. With 6 spent, 5 lasting boosts leave 1
  // needed, and 6 give no warning.
  if (titles.empty() || persistent_boosts >= spent) return {};
  const uint32_t needed = spent - persistent_boosts;
  std::string warning =
      i18n::translate_format(needed == 1 ? "This server needs {needed} more Boost to keep these perks: {perks}"
                                         : "This server needs {needed} more Boosts to keep these perks: {perks}",
                             {{"needed", needed}, {"perks", fmt::to_string(fmt::join(titles, ", "))}});
  if (!end_of(catalogue, sku::INVITE_LINK)) return warning;
  return fmt::format("{}\n{}", warning,
                     i18n::translate("Your Custom Invite Link will stop working immediately, but the URL will be "
                                     "reserved for you for 30 more days before it's released."));
}

}
