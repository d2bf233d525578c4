/*
 * Binds the members of a guild's public profile and of its traits to their JSON keys. Each list of
 * bindings is a compile-time constant, and the static tables at the end expose them to the JSON
 * code through the types themselves.
 */
#include "discord/model/guild_profile.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields guild_trait_fields{
    json::field<&GuildTrait::emoji_id>("emoji_id"),
    json::nullable<&GuildTrait::emoji_name>("emoji_name"),
    json::field<&GuildTrait::emoji_animated>("emoji_animated"),
    json::field<&GuildTrait::label>("label"),
};

// The keys are the service's spelling, so a member can be renamed freely but its key can't.
constexpr json::Fields guild_profile_fields{
    json::field<&GuildProfile::id>("id"),
    json::field<&GuildProfile::name>("name"),
    json::nullable<&GuildProfile::icon_hash>("icon_hash"),
    json::field<&GuildProfile::member_count>("member_count"),
    json::field<&GuildProfile::online_count>("online_count"),
    json::field<&GuildProfile::description>("description"),
    json::nullable<&GuildProfile::brand_color_primary>("brand_color_primary"),
    json::nullable<&GuildProfile::tag>("tag"),
    json::nullable<&GuildProfile::badge_hash>("badge_hash"),
    json::nullable<&GuildProfile::custom_banner_hash>("custom_banner_hash"),
    json::field<&GuildProfile::traits>("traits"),
};

// The tables take the field lists as template arguments, so those must be constexpr and come
// first.
const json::Table GuildTrait::table = json::table<guild_trait_fields>;
const json::Table GuildProfile::table = json::table<guild_profile_fields>;

}
