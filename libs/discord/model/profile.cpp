#include "discord/model/profile.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/json/record.h"
#include "base/text/encodings.h"
#include "discord/addresses.h"

namespace discord::model {

constexpr json::Fields profile_effect_ref_fields{
    json::field<&ProfileEffectRef::id>("id"),
    json::field<&ProfileEffectRef::sku_id>("sku_id"),
};

constexpr json::Fields profile_meta_fields{
    json::nullable<&ProfileMeta::bio>("bio"),
    json::nullable<&ProfileMeta::pronouns>("pronouns"),
    json::nullable<&ProfileMeta::banner>("banner"),
    json::field<&ProfileMeta::accent_color>("accent_color"),
    json::field<&ProfileMeta::theme_colors>("theme_colors"),
    json::field<&ProfileMeta::profile_effect>("profile_effect"),
};

constexpr json::Fields profile_member_fields{
    json::nullable<&ProfileMember::nick>("nick"),
    json::field<&ProfileMember::roles>("roles"),
    json::nullable<&ProfileMember::joined_at>("joined_at"),
    json::field<&ProfileMember::display_name_styles>("display_name_styles"),
};

constexpr json::Fields profile_badge_fields{
    json::field<&ProfileBadge::id>("id"),
    json::field<&ProfileBadge::description>("description"),
    json::field<&ProfileBadge::icon>("icon"),
    json::nullable<&ProfileBadge::link>("link"),
};

constexpr json::Fields mutual_guild_fields{
    json::field<&MutualGuild::id>("id"),
    json::nullable<&MutualGuild::nick>("nick"),
};

constexpr json::Fields connected_account_fields{
    json::field<&ConnectedAccount::type>("type"),         json::field<&ConnectedAccount::id>("id"),
    json::field<&ConnectedAccount::name>("name"),         json::field<&ConnectedAccount::verified>("verified"),
    json::field<&ConnectedAccount::metadata>("metadata"),
};

constexpr json::Fields profile_game_fields{
    json::field<&ProfileGame::game_id>("game_id"),
    json::nullable<&ProfileGame::comment>("comment"),
    json::field<&ProfileGame::tags>("tags"),
};

constexpr json::Fields profile_widget_data_fields{
    json::field<&ProfileWidgetData::type>("type"),
    json::field<&ProfileWidgetData::games>("games"),
};

constexpr json::Fields profile_widget_fields{json::field<&ProfileWidget::data>("data")};

constexpr json::Fields user_profile_fields{
    json::field<&UserProfile::user>("user"),
    json::field<&UserProfile::user_profile>("user_profile"),
    json::field<&UserProfile::guild_member_profile>("guild_member_profile"),
    json::field<&UserProfile::guild_member>("guild_member"),
    json::field<&UserProfile::badges>("badges"),
    json::field<&UserProfile::guild_badges>("guild_badges"),
    json::nullable<&UserProfile::premium_since>("premium_since"),
    json::field<&UserProfile::mutual_guilds>("mutual_guilds"),
    json::field<&UserProfile::mutual_friends>("mutual_friends"),
    json::field<&UserProfile::mutual_friends_count>("mutual_friends_count"),
    json::field<&UserProfile::connected_accounts>("connected_accounts"),
    json::field<&UserProfile::widgets>("widgets"),
};

namespace {

struct Platform {
  std::string_view type, page;
  bool by_id = false;  // false: by name
  std::string_view after = {};
};
constexpr Platform PLATFORMS[] = {
    {"bluesky", "https://bsky.app/profile/"},
    {"domain", "https://"},
    {"ebay", "https://www.ebay.com/usr/"},
    {"github", "https://github.com/"},
    {"instagram", "https://www.instagram.com/"},
    {"letterboxd", "https://letterboxd.com/"},
    {"reddit", "https://www.reddit.com/user/"},
    {"roblox", "https://www.roblox.com/users/", true, "/profile"},
    {"spotify", "https://open.spotify.com/user/", true},
    {"steam", "https://steamcommunity.com/profiles/", true},
    {"tiktok", "https://www.tiktok.com/@"},
    {"twitch", "https://www.twitch.tv/"},
    {"twitter", "https://x.com/"},
    {"x", "https://x.com/"},
    {"youtube", "https://www.youtube.com/channel/", true},
};

}

std::optional<std::pair<uint32_t, uint32_t>> theme_colors(const UserProfile& profile) {
  for (const auto* meta : {&profile.guild_member_profile, &profile.user_profile}) {
    if (!*meta || !(*meta)->theme_colors) continue;
    const auto& colors = *(*meta)->theme_colors;
    if (colors.empty()) return {};
    return std::pair(colors[0], colors.size() > 1 ? colors[1] : colors[0]);
  }
  return {};
}

std::string banner_url(const UserProfile& profile) {
  std::string_view banner = profile.user.banner;
  if (profile.user_profile && !profile.user_profile->banner.empty()) banner = profile.user_profile->banner;
  if (profile.guild_member_profile && !profile.guild_member_profile->banner.empty())
    banner = profile.guild_member_profile->banner;
  if (banner.empty()) return {};
  const std::string_view ending = banner.starts_with("a_") ? "gif" : "png";
  return fmt::format("{}/banners/{}/{}.{}?size=600", addresses::MEDIA, profile.user.id.value, banner, ending);
}

std::vector<Snowflake> game_collection_ids(const UserProfile& profile) {
  std::vector<Snowflake> ids;
  for (const std::string_view type : {"favorite_games", "current_games", "played_games"})
    for (const ProfileWidget& widget : profile.widgets) {
      if (widget.data.type != type) continue;
      for (const ProfileGame& game : widget.data.games)
        if (game.game_id.value && std::ranges::find(ids, game.game_id) == ids.end()) ids.push_back(game.game_id);
    }
  return ids;
}

std::string profile_url(const ConnectedAccount& account) {
  const auto platform = std::ranges::find(PLATFORMS, account.type, &Platform::type);
  if (platform == std::end(PLATFORMS)) return {};
  const std::string& who = platform->by_id ? account.id : account.name;
  if (who.empty()) return {};
  return fmt::format("{}{}{}", platform->page, text::percent_encode(who), platform->after);
}

const json::Table ProfileEffectRef::table = json::table<profile_effect_ref_fields>;
const json::Table ProfileMeta::table = json::table<profile_meta_fields>;
const json::Table ProfileMember::table = json::table<profile_member_fields>;
const json::Table ProfileBadge::table = json::table<profile_badge_fields>;
const json::Table MutualGuild::table = json::table<mutual_guild_fields>;
const json::Table ConnectedAccount::table = json::table<connected_account_fields>;
const json::Table ProfileGame::table = json::table<profile_game_fields>;
const json::Table ProfileWidgetData::table = json::table<profile_widget_data_fields>;
const json::Table ProfileWidget::table = json::table<profile_widget_fields>;
const json::Table UserProfile::table = json::table<user_profile_fields>;

}
