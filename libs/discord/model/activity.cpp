#include "discord/model/activity.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/json/record.h"
#include "discord/addresses.h"

namespace discord::model {
namespace {

// A whole number, one with decimals or one in quotes: programs write what they like here.
std::optional<uint64_t> lenient_number(const json::Value& value) {
  if (const auto whole = value.integer()) return whole;
  if (const auto number = value.number()) return *number <= 0 ? 0 : *number >= 0x1p64 ? UINT64_MAX : uint64_t(*number);
  if (const auto digits = id_from(value.text())) return digits->value;
  return {};
}

// Screens subtract these times as signed numbers, so none is larger than such a number can be.
template <auto Member> constexpr json::Field<ActivityTimestamps> moment(std::string_view key) {
  return {key,
          [](json::Reader& reader, ActivityTimestamps& timestamps) {
            timestamps.*Member = lenient_number(reader.value()).transform([](uint64_t time) {
              return std::min<uint64_t>(time, INT64_MAX);
            });
            return !reader.failed();
          },
          nullptr};
}

}

constexpr json::Fields activity_emoji_fields{
    json::nullable<&ActivityEmoji::name>("name"),
    json::field<&ActivityEmoji::id>("id"),
    json::field<&ActivityEmoji::animated>("animated"),
};

constexpr json::Fields activity_timestamps_fields{
    moment<&ActivityTimestamps::start>("start"),
    moment<&ActivityTimestamps::end>("end"),
};

constexpr json::Fields activity_assets_fields{
    json::nullable<&ActivityAssets::large_image>("large_image"),
    json::nullable<&ActivityAssets::large_text>("large_text"),
    json::nullable<&ActivityAssets::small_image>("small_image"),
    json::nullable<&ActivityAssets::small_text>("small_text"),
};

constexpr json::Fields activity_party_fields{json::nullable<&ActivityParty::id>("id")};

constexpr json::Fields activity_fields{
    json::field<&Activity::type>("type"),
    json::field<&Activity::name>("name"),
    json::nullable<&Activity::state>("state"),
    json::nullable<&Activity::details>("details"),
    json::field<&Activity::emoji>("emoji"),
    json::field<&Activity::application_id>("application_id"),
    json::field<&Activity::timestamps>("timestamps"),
    json::field<&Activity::assets>("assets"),
    json::nullable<&Activity::sync_id>("sync_id"),
    json::field<&Activity::party>("party"),
    json::field<&Activity::flags>("flags"),
};

constexpr json::Fields client_status_fields{
    json::nullable<&ClientStatus::desktop>("desktop"),
    json::nullable<&ClientStatus::mobile>("mobile"),
    json::nullable<&ClientStatus::web>("web"),
    json::nullable<&ClientStatus::embedded>("embedded"),
};

std::string activity_asset_url(const Activity& activity, std::string_view asset_key) {
  const size_t colon = asset_key.find(':');
  const std::string_view source = asset_key.substr(0, colon == asset_key.npos ? 0 : colon);
  const std::string_view name = asset_key.substr(colon == asset_key.npos ? 0 : colon + 1);
  if (name.empty()) return {};
  if (source == "mp") return fmt::format("{}/{}", addresses::MEDIA_PROXY, name);
  if (source == "spotify") return fmt::format("https://i.scdn.co/image/{}", name);
  if (source == "youtube") return fmt::format("https://i.ytimg.com/vi/{}/hqdefault_live.jpg", name);
  if (source == "twitch")
    return fmt::format("https://static-cdn.jtvnw.net/previews-ttv/live_user_{}-640x360.jpg", name);
  if (!source.empty() || !activity.application_id) return {};
  return fmt::format("{}/app-assets/{}/{}.png?size=160", addresses::MEDIA, activity.application_id->value, name);
}

const json::Table ActivityEmoji::table = json::table<activity_emoji_fields>;
const json::Table ActivityTimestamps::table = json::table<activity_timestamps_fields>;
const json::Table ActivityAssets::table = json::table<activity_assets_fields>;
const json::Table ActivityParty::table = json::table<activity_party_fields>;
const json::Table Activity::table = json::table<activity_fields>;
const json::Table ClientStatus::table = json::table<client_status_fields>;

}
