#include "discord/model/user.h"

#include <fmt/format.h>

#include "base/json/record.h"
#include "discord/addresses.h"
#include "discord/model/tag_settings.h"

namespace discord::model {

constexpr json::Fields primary_guild_fields{
    json::field<&PrimaryGuild::identity_guild_id>("identity_guild_id"),
    json::field<&PrimaryGuild::identity_enabled>("identity_enabled"),
    json::nullable<&PrimaryGuild::tag>("tag"),
    json::nullable<&PrimaryGuild::badge>("badge"),
};

constexpr json::Fields avatar_decoration_fields{
    json::field<&AvatarDecoration::asset>("asset"),
    json::field<&AvatarDecoration::sku_id>("sku_id"),
};

constexpr json::Fields nameplate_fields{
    json::field<&Nameplate::asset>("asset"),
    json::nullable<&Nameplate::palette>("palette"),
    json::nullable<&Nameplate::label>("label"),
};

constexpr json::Fields collectibles_fields{json::field<&Collectibles::nameplate>("nameplate")};

constexpr json::Fields display_name_style_fields{
    json::field<&DisplayNameStyle::font_id>("font_id"),
    json::field<&DisplayNameStyle::effect_id>("effect_id"),
    json::field<&DisplayNameStyle::colors>("colors"),
};

constexpr json::Fields user_fields{
    json::field<&User::id>("id"),
    json::field<&User::username>("username"),
    json::nullable<&User::global_name>("global_name"),
    json::nullable<&User::discriminator>("discriminator"),
    json::nullable<&User::avatar>("avatar"),
    json::field<&User::bot>("bot"),
    json::field<&User::primary_guild>("primary_guild"),
    json::field<&User::clan>("clan"),
    json::field<&User::avatar_decoration_data>("avatar_decoration_data"),
    json::field<&User::premium_type>("premium_type"),
    json::nullable<&User::banner>("banner"),
    json::field<&User::accent_color>("accent_color"),
    json::nullable<&User::bio>("bio"),
    json::field<&User::system>("system"),
    json::field<&User::public_flags>("public_flags"),
    json::field<&User::collectibles>("collectibles"),
    json::field<&User::display_name_styles>("display_name_styles"),
};

namespace {

struct Palette {
  std::string_view name;
  uint32_t color;
};
constexpr Palette NAMEPLATE_PALETTES[] = {
    {"crimson", 0x900007}, {"berry", 0x893A99},      {"sky", 0x0080B7},    {"teal", 0x086460},
    {"forest", 0x2D5401},  {"bubble_gum", 0xDC3E97}, {"violet", 0x730BC8}, {"cobalt", 0x0131C2},
    {"clover", 0x047B20},  {"lemon", 0xF6CD12},      {"white", 0xFFFFFF},  {"black", 0x000000},
};

const PrimaryGuild* worn_guild(const User& user) {
  const auto& guild = user.primary_guild ? user.primary_guild : user.clan;
  return guild && guild->identity_enabled == true && !guild->tag.empty() ? &*guild : nullptr;
}

const Nameplate* nameplate(const User& user) {
  if (!user.collectibles || !user.collectibles->nameplate) return nullptr;
  return &*user.collectibles->nameplate;
}

}

std::string_view display_name(const User& user) {
  return user.global_name.empty() ? user.username : user.global_name;
}

std::string avatar_url(const User& user, int size) {
  if (!user.avatar.empty())
    return fmt::format("{}/avatars/{}/{}.png?size={}", addresses::MEDIA, user.id.value, user.avatar, size);
  const uint64_t discriminator = id_from(user.discriminator).value_or(Snowflake{}).value;
  const uint64_t picture = discriminator ? discriminator % 5 : (user.id.value >> 22) % 6;
  return fmt::format("{}/embed/avatars/{}.png", addresses::MEDIA, picture);
}

std::optional<WornTag> guild_tag(const User& user) {
  const PrimaryGuild* guild = worn_guild(user);
  if (!guild) return {};
  WornTag tag{.text = guild->tag};
  if (guild->identity_guild_id) tag.badge_url = tag_badge_url(*guild->identity_guild_id, guild->badge);
  return tag;
}

std::optional<Snowflake> server_tag_guild(const User& user) {
  const PrimaryGuild* guild = worn_guild(user);
  return guild ? guild->identity_guild_id : std::nullopt;
}

std::string nameplate_url(const User& user) {
  const Nameplate* plate = nameplate(user);
  if (!plate || plate->asset.empty()) return {};
  const std::string_view slash = plate->asset.ends_with('/') ? "" : "/";
  return fmt::format("{}/assets/collectibles/{}{}static.png", addresses::MEDIA, plate->asset, slash);
}

std::optional<uint32_t> nameplate_color(const User& user) {
  if (const Nameplate* plate = nameplate(user))
    for (const Palette& palette : NAMEPLATE_PALETTES)
      if (palette.name == plate->palette) return palette.color;
  return {};
}

const json::Table PrimaryGuild::table = json::table<primary_guild_fields>;
const json::Table AvatarDecoration::table = json::table<avatar_decoration_fields>;
const json::Table Nameplate::table = json::table<nameplate_fields>;
const json::Table Collectibles::table = json::table<collectibles_fields>;
const json::Table DisplayNameStyle::table = json::table<display_name_style_fields>;
const json::Table User::table = json::table<user_fields>;

}
