#include "discord/model/tag_settings.h"

#include <charconv>

#include <fmt/format.h>

#include "base/json/reader.h"
#include "base/text/characters.h"
#include "discord/addresses.h"
#include "discord/model/lenient.h"

namespace discord::model {

std::optional<uint32_t> parse_hex_colour(std::string_view typed) {
  std::string_view digits = text::trim(typed);
  while (digits.starts_with('#')) digits.remove_prefix(1);
  uint32_t rgb = 0;
  const char* end = digits.data() + digits.size();
  if (digits.size() != 6 || std::from_chars(digits.data(), end, rgb, 16).ptr != end) return {};
  return rgb;
}

std::string hex_colour(uint32_t rgb) {
  return fmt::format("#{:06x}", rgb);
}

std::string tag_badge_url(Snowflake guild, std::string_view hash) {
  if (hash.empty()) return {};
  return fmt::format("{}/guild-tag-badges/{}/{}.png?size=32", addresses::MEDIA, guild.value, hash);
}

bool read(json::Reader& reader, ManagedProfile& managed) {
  constexpr uint64_t PUBLIC = 1, PUBLIC_WITH_RECRUITMENT = 3;
  json::Value record;
  if (!read(reader, record)) return false;
  json::Reader again = json::lenient(record);
  read(again, managed.profile);  // the tag can be edited with whatever of the rest is readable

  if (record["tag"].kind() == json::Kind::Text) managed.settings.tag = record["tag"].text();
  if (const auto badge = taken<uint64_t>(record["badge"])) managed.settings.badge = uint8_t(*badge);
  managed.settings.colours = {parse_hex_colour(record["badge_color_primary"].text()),
                              parse_hex_colour(record["badge_color_secondary"].text())};
  const auto visibility = taken<uint64_t>(record["visibility"]);
  managed.is_public = visibility == PUBLIC || visibility == PUBLIC_WITH_RECRUITMENT;
  return true;
}

}
