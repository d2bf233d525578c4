#include "discord/model/badge.h"

#include "base/json/reader.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using json::Value;

// The text of the first of these keys that has one.
std::string first_text(const Value& record, std::initializer_list<std::string_view> keys) {
  for (const std::string_view key : keys)
    if (const std::string_view text = record[key].text(); !text.empty()) return std::string(text);
  return {};
}

std::string icon_of(const Value& record) {
  return first_text(record, {"simple_icon_raster_url", "simple_icon_url"});
}

BadgeTier read_badge_tier(const Value& record, const Value& obtained) {
  BadgeTier tier{.key = first_text(record, {"key"}),
                 .name = first_text(record, {"name"}),
                 .icon = icon_of(record),
                 .milestone_text = first_text(record, {"milestone_text"}),
                 .rarity = uint8_t(record["rarity"].integer().value_or(0)),
                 .owned = record["owned"].boolean()};
  if (obtained.has(tier.key)) tier.obtained_at = obtained[tier.key].text();
  return tier;
}

BadgeProgress read_progress(const Value& record) {
  return {record["current"].number().value_or(0), record["floor"].number().value_or(0),
          record["threshold"].number().value_or(1), first_text(record, {"progress_helper_text"})};
}

std::optional<Badge> read_badge(const Value& record) {
  const auto id = taken<uint64_t>(record["badge_id"]);
  if (!id) return {};
  Badge badge{.id = uint32_t(*id),
              .name = first_text(record, {"name"}),
              .description = first_text(record, {"description"}),
              .info_label = first_text(record, {"info_label"}),
              .icon = icon_of(record),
              .icon_static = first_text(record, {"complex_icon_static_url", "simple_icon_url"}),
              .icon_animated = first_text(record, {"complex_icon_animated_url"}),
              .current_tier = first_text(record, {"current_tier"}),
              .next_tier = first_text(record, {"next_tier"}),
              .obtained_at = first_text(record, {"obtained_at"}),
              .rarity = uint8_t(record["rarity"].integer().value_or(0)),
              .is_earnable = record["is_earnable"].boolean(),
              .owned = record["owned"].boolean(),
              .hidden = record["hidden"].boolean()};
  for (const Value& tier : record["tiers"].items())
    badge.tiers.push_back(read_badge_tier(tier, record["tier_obtained_at"]));
  if (const auto progress = record["progress"].items(); !progress.empty()) badge.progress = read_progress(progress[0]);
  return badge;
}

}

bool read(json::Reader& reader, BadgeList& list) {
  const Value answer = reader.value();
  for (const Value& record : answer["badges"].items())
    if (auto badge = read_badge(record)) list.badges.push_back(std::move(*badge));
  return !reader.failed();
}

}
