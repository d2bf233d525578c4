#include "discord/model/badge.h"

#include "base/json/reader.h"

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

std::optional<Badge> read_badge(const Value& record) {
  const auto id = record["badge_id"].whole();
  if (!id) return {};
  Badge badge{.id = uint32_t(*id),
              .name = std::string(record["name"].text()),
              .info_label = std::string(record["info_label"].text()),
              .icon = icon_of(record),
              .current_tier = std::string(record["current_tier"].text()),
              .owned = record["owned"].truth(),
              .hidden = record["hidden"].truth()};
  for (const Value& tier : record["tiers"].items())
    badge.tiers.push_back({std::string(tier["key"].text()), std::string(tier["name"].text()), icon_of(tier)});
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
