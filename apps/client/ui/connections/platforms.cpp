#include "ui/connections/platforms.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>

#include <fmt/format.h>

#include "style/brand_marks.h"
#include "text/format/number_texts.h"
#include "text/format/time_texts.h"
#include "text/i18n.h"
#include "toolkit/context.h"

namespace ui::connections {
namespace {

struct Platform {
  std::string_view type, name;
};
constexpr Platform PLATFORMS[] = {
    {"amazon-music", "Amazon Music"},
    {"battlenet", "Battle.net"},
    {"bluesky", "Bluesky"},
    {"bungie", "Bungie.net"},
    {"crunchyroll", "Crunchyroll"},
    {"domain", "Domain"},
    {"ebay", "eBay"},
    {"epicgames", "Epic Games"},
    {"facebook", "Facebook"},
    {"github", "GitHub"},
    {"instagram", "Instagram"},
    {"leagueoflegends", "League of Legends"},
    {"letterboxd", "Letterboxd"},
    {"paypal", "PayPal"},
    {"playstation", "PlayStation Network"},
    {"reddit", "Reddit"},
    {"riotgames", "Riot Games"},
    {"roblox", "Roblox"},
    {"spotify", "Spotify"},
    {"steam", "Steam"},
    {"tiktok", "TikTok"},
    {"twitch", "Twitch"},
    {"twitter", "X"},
    {"x", "X"},
    {"xbox", "Xbox"},
    {"youtube", "YouTube"},
};

// A sentence with a gap for the number, or a badge that is there when the value is "1".
struct Rule {
  std::string_view type, key;
  const char* text;
  bool highlighted = false;
  std::string_view game{};

  constexpr bool counts() const { return std::string_view(text).starts_with("{n}"); }
};
constexpr Rule RULES[] = {
    {"ebay", "positive_feedback_percentage", "{n} Positive Ratings"},
    {"ebay", "top_rated_seller", "Top Rated Seller"},
    {"steam", "game_count", "{n} Games"},
    {"steam", "item_count_dota2", "{n} items", false, "dota2"},
    {"steam", "item_count_tf2", "{n} items", false, "tf2"},
    {"reddit", "total_karma", "{n} Karma"},
    {"reddit", "gold", "Reddit Gold"},
    {"reddit", "mod", "Mod"},
    {"paypal", "verified", "Verified Bank Account", true},
    {"tiktok", "follower_count", "{n} Followers"},
    {"tiktok", "following_count", "{n} Following"},
    {"tiktok", "likes_count", "{n} Likes"},
    {"tiktok", "verified", "Verified"},
    {"twitter", "statuses_count", "{n} Posts"},
    {"twitter", "followers_count", "{n} Followers"},
    {"bluesky", "statuses_count", "{n} Posts"},
    {"bluesky", "followers_count", "{n} Followers"},
    {"mastodon", "statuses_count", "{n} Posts"},
    {"mastodon", "followers_count", "{n} Followers"},
    {"letterboxd", "watches", "{n} Films Watched"},
    {"letterboxd", "films_in_diary_this_year", "{n} Films Logged This Year"},
};

// The counts that the settings show for an account of any platform.
constexpr Rule LINE_RULES[] = {
    {"", "game_count", "{n} Games"},          {"", "item_count_dota2", "{n} Dota 2 Items"},
    {"", "item_count_tf2", "{n} TF2 Items"},  {"", "statuses_count", "{n} Posts"},
    {"", "followers_count", "{n} Followers"}, {"", "follower_count", "{n} Followers"},
    {"", "following_count", "{n} Following"}, {"", "likes_count", "{n} Likes"},
    {"", "total_karma", "{n} Karma"},         {"", "unique_positive_feedback_count", "{n} Positive Reviews"},
};

// A count that comes as a number or as a text of digits.
std::optional<uint64_t> count_in(const json::Value& value) {
  if (const auto whole = value.integer()) return whole;
  std::string_view digits = value.text();
  if (digits.starts_with('+')) digits.remove_prefix(1);
  uint64_t count = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), count);
  return error == std::errc() && end == digits.data() + digits.size() ? std::optional(count) : std::nullopt;
}

std::string count_text(uint64_t count) {
  constexpr uint64_t MILLION = 1'000'000;
  return count < MILLION ? format::thousands(count) : format::decimal(double(count) / double(MILLION)) + "M";
}

}

std::string platform_name(std::string_view type) {
  const auto known = std::ranges::find(PLATFORMS, type, &Platform::type);
  return std::string(known == std::end(PLATFORMS) ? type : known->name);
}

std::string platform_mark(toolkit::Context& ctx, std::string_view type, Ground ground) {
  constexpr uint32_t WHITE = 0xFFFFFF;
  const std::string address = fmt::format("bytes://conn-{}{}.svg", ground == Ground::White ? "tile-" : "", type);
  if (std::holds_alternative<toolkit::Bytes>(ctx.load_bytes(address))) return address;
  auto mark = brand_marks::find(type);
  if (!mark) return {};
  if (ground == Ground::White && mark->colour == WHITE)
    for (size_t at; (at = mark->svg.find("#FFFFFF")) != std::string::npos;) mark->svg.replace(at, 7, "#111111");
  ctx.put_bytes(address, std::move(mark->svg));
  return address;
}

std::vector<Statistic> statistics(std::string_view type, const json::Value& metadata) {
  std::vector<Statistic> found;
  for (const Rule& rule : RULES) {
    if (rule.type != type) continue;
    const json::Value& value = metadata[rule.key];
    if (!rule.counts()) {
      if (value.text() == "1") found.push_back({"", rule.text, rule.highlighted});
      continue;
    }
    const auto count = count_in(value);
    const bool is_share = rule.key.ends_with("percentage");
    if (!count || (is_share && *count == 0)) continue;
    found.push_back({count_text(*count) + (is_share ? "%" : ""), rule.text, false, rule.game});
  }
  return found;
}

std::optional<int64_t> created_ms(const json::Value& metadata) {
  const std::string_view written = metadata["created_at"].text();
  const auto exact = format::unix_ms_of(written);
  return exact ? exact : format::unix_ms_of(std::string(written.substr(0, 19)) + "+00:00");
}

std::vector<std::string> metadata_lines(const json::Value& metadata) {
  std::vector<std::string> lines, counts;
  // The date is shown as it was written. Noon keeps it the same day in every time zone.
  const std::string day(metadata["created_at"].text().substr(0, 10));
  if (const auto date = format::written_date(day + "T12:00:00+00:00"))
    if (const auto noon = format::from_local(std::chrono::local_days(*date) + std::chrono::hours(12)))
      lines.push_back(i18n::translate_format("Member since {date}", {{"date", format::date(*noon)}}));
  for (const Rule& rule : LINE_RULES)
    if (const auto count = count_in(metadata[rule.key]))
      counts.push_back(i18n::translate_format(rule.text, {{"n", format::thousands(*count)}}));
  if (!counts.empty()) lines.push_back(fmt::to_string(fmt::join(counts, "   ")));
  return lines;
}

}
