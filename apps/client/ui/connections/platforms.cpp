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

// A number with a word for one and for many, or, without a plural, a badge that is there when the value is "1".
struct Rule {
  std::string_view type, key;
  const char *one, *many = nullptr;
  bool highlighted = false;
  std::string_view game{};
};
constexpr Rule RULES[] = {
    {"ebay", "positive_feedback_percentage", "Positive Ratings", "Positive Ratings"},
    {"ebay", "top_rated_seller", "Top Rated Seller"},
    {"steam", "game_count", "Game", "Games"},
    {"steam", "item_count_dota2", "item", "items", false, "dota2"},
    {"steam", "item_count_tf2", "item", "items", false, "tf2"},
    {"reddit", "total_karma", "Karma", "Karma"},
    {"reddit", "gold", "Gold"},
    {"reddit", "mod", "Mod"},
    {"paypal", "verified", "Verified Bank Account", nullptr, true},
    {"tiktok", "follower_count", "Follower", "Followers"},
    {"tiktok", "following_count", "Following", "Following"},
    {"tiktok", "likes_count", "Like", "Likes"},
    {"tiktok", "verified", "Verified"},
    {"twitter", "statuses_count", "Post", "Posts"},
    {"twitter", "followers_count", "Follower", "Followers"},
    {"bluesky", "statuses_count", "Post", "Posts"},
    {"bluesky", "followers_count", "Follower", "Followers"},
    {"mastodon", "statuses_count", "Post", "Posts"},
    {"mastodon", "followers_count", "Follower", "Followers"},
    {"letterboxd", "watches", "Film Watched", "Films Watched"},
    {"letterboxd", "films_in_diary_this_year", "Film Logged This Year", "Films Logged This Year"},
};

// The same without a platform's own rules, for the settings.
constexpr Rule LINE_RULES[] = {
    {"", "game_count", "Game", "Games"},
    {"", "item_count_dota2", "Dota 2 Item", "Dota 2 Items"},
    {"", "item_count_tf2", "TF2 Item", "TF2 Items"},
    {"", "statuses_count", "Post", "Posts"},
    {"", "followers_count", "Follower", "Followers"},
    {"", "follower_count", "Follower", "Followers"},
    {"", "following_count", "Following", "Following"},
    {"", "likes_count", "Like", "Likes"},
    {"", "total_karma", "Karma", "Karma"},
    {"", "unique_positive_feedback_count", "Positive Review", "Positive Reviews"},
};

// As a number or as its digits.
std::optional<uint64_t> count_in(const json::Value& value) {
  if (const auto whole = value.whole()) return whole;
  std::string_view digits = value.text();
  if (digits.starts_with('+')) digits.remove_prefix(1);
  uint64_t count = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), count);
  return error == std::errc() && end == digits.data() + digits.size() ? std::optional(count) : std::nullopt;
}

std::string count_text(uint64_t count) {
  constexpr uint64_t MILLION = 1'000'000;
  return count < MILLION ? format::thousands(count) : fmt::format("{:.1f}M", double(count) / double(MILLION));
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
    if (!rule.many) {
      if (value.text() == "1") found.push_back({"", rule.one, rule.highlighted});
      continue;
    }
    const auto count = count_in(value);
    const bool is_share = rule.key.ends_with("percentage");
    if (!count || (is_share && *count == 0)) continue;
    found.push_back({count_text(*count) + (is_share ? "%" : ""), *count == 1 ? rule.one : rule.many, false, rule.game});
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
  // Noon of the day as it was written is that day in the machine's zone, too.
  const std::string day(metadata["created_at"].text().substr(0, 10));
  if (const auto date = format::written_date(day + "T12:00:00+00:00"))
    if (const auto noon = format::from_local(std::chrono::local_days(*date) + std::chrono::hours(12)))
      lines.push_back(i18n::translate_format("Member since {date}", {{"date", format::date(*noon)}}));
  for (const Rule& rule : LINE_RULES)
    if (const auto count = count_in(metadata[rule.key]))
      counts.push_back(
          fmt::format("{} {}", format::thousands(*count), i18n::translate(*count == 1 ? rule.one : rule.many)));
  if (!counts.empty()) lines.push_back(fmt::to_string(fmt::join(counts, "   ")));
  return lines;
}

}
