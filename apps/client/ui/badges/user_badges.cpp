#include "ui/badges/user_badges.h"

#include <algorithm>
#include <initializer_list>
#include <optional>

#include "app/requests.h"
#include "store/users.h"

namespace ui::badges {
namespace {

using json::Value;

// The first that holds something.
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

const Tier* current_tier(const Badge& badge) {
  if (badge.current_tier.empty()) return nullptr;
  const auto tier = std::ranges::find(badge.tiers, badge.current_tier, &Tier::key);
  return tier == badge.tiers.end() ? nullptr : &*tier;
}

std::string icon_url(const Badge& badge) {
  const Tier* tier = current_tier(badge);
  return tier && !tier->icon.empty() ? tier->icon : badge.icon;
}

std::vector<const Badge*> shown_badges(App& app, discord::model::Snowflake user) {
  const std::string id = to_string(user);
  const std::string whose = store::is_me(app.store(), user) ? "@me" : id;
  const auto list = app::load<BadgeList>(app, "badges:" + id, "/users/" + whose + "/badges");
  std::vector<const Badge*> shown;
  if (list)
    for (const Badge& badge : list->badges)
      if (badge.owned && !badge.hidden) shown.push_back(&badge);
  return shown;
}

}
