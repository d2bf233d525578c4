#include "discord/routes/channel_settings.h"

#include "base/json/record.h"
#include "base/merged.h"
#include "base/text/characters.h"
#include "discord/model/lenient.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

constexpr json::Fields region_fields{
    json::nullable<&VoiceRegion::id>("id"),
    json::nullable<&VoiceRegion::name>("name"),
    json::nullable<&VoiceRegion::deprecated>("deprecated"),
};

Value fields_of(const EmojiChoice& emoji) {
  return object({{"emoji_id", emoji.id}, {"emoji_name", null_if_empty(emoji.name)}});
}

Value fields_of(const ChannelEdit& channel) {
  const EmojiChoice& reaction = channel.default_reaction_emoji;
  return object({{"name", channel.name},
                 {"topic", channel.topic},
                 {"rate_limit_per_user", channel.rate_limit_per_user},
                 {"nsfw", channel.nsfw},
                 {"flags", channel.flags},
                 {"bitrate", channel.bitrate},
                 {"user_limit", channel.user_limit},
                 {"rtc_region", null_if_empty(channel.rtc_region)},
                 {"default_thread_rate_limit_per_user", channel.default_thread_rate_limit_per_user},
                 {"default_auto_archive_duration", channel.default_auto_archive_duration},
                 {"default_forum_layout", channel.default_forum_layout},
                 {"default_sort_order", channel.default_sort_order},
                 {"default_tag_setting", channel.matches_all_tags ? "match_all" : "match_some"},
                 {"default_reaction_emoji", reaction.empty() ? Value() : fields_of(reaction)}});
}

Value fields_of(const ForumTagEdit& tag) {
  Value fields = fields_of(tag.emoji);
  fields.set("name", text::trim(tag.name));
  fields.set("moderated", tag.moderated);
  return fields;
}

Value fields_of(const PermissionOverwrite& overwrite) {
  return object({{"id", overwrite.id},
                 {"type", int(overwrite.for_member)},
                 {"allow", std::to_string(overwrite.allow.bits)},
                 {"deny", std::to_string(overwrite.deny.bits)}});
}

// Changes of permissions are queued apart from a channel's other changes: closing a channel to others mustn't wait
// until its new name is saved.
std::string permissions_record(Snowflake channel) {
  return path("/channels/{}/permissions", channel).text;
}

template <class T> Route<T> among_permissions(Snowflake channel, Route<T> route) {
  route.record = permissions_record(channel);
  return route;
}

}

ChannelEdit edit_of(const Channel& channel) {
  const DefaultReaction reaction = channel.default_reaction_emoji.value_or(DefaultReaction{});
  return {.name = channel.name,
          .topic = channel.topic.value_or(""),
          .rate_limit_per_user = channel.rate_limit_per_user,
          .nsfw = channel.nsfw,
          .flags = channel.flags,
          .bitrate = channel.bitrate.value_or(0),
          .user_limit = channel.user_limit,
          .default_thread_rate_limit_per_user = channel.default_thread_rate_limit_per_user,
          .default_auto_archive_duration = channel.default_auto_archive_duration.value_or(USUAL_ARCHIVE_MINUTES),
          .default_forum_layout = channel.default_forum_layout.value_or(0),
          .default_sort_order = channel.default_sort_order.value_or(0),
          .matches_all_tags = channel.default_tag_setting == "match_all",
          .default_reaction_emoji = {reaction.emoji_id, reaction.emoji_name}};
}

Route<json::Value> modify_channel(Snowflake channel, const ChannelEdit& saved, const ChannelEdit& edited) {
  Changes changes = changed_fields(fields_of(saved), fields_of(edited));
  changes.replace("name", text::trim(edited.name));
  changes.replace("topic", text::trim(edited.topic));
  return {Patch, path("/channels/{}", channel), std::move(changes)};
}

const json::Table VoiceRegion::table = json::table<region_fields>;

Route<std::vector<VoiceRegion>> voice_regions() {
  return {Get, path("/voice/regions")};
}

PermissionOverwrite merged_overwrite(const PermissionOverwrite& before, const PermissionOverwrite& edited,
                                     const PermissionOverwrite& now) {
  // Allowing something also takes back its denial.
  const uint64_t changed = (before.allow.bits ^ edited.allow.bits) | (before.deny.bits ^ edited.deny.bits);
  const auto merge = [changed](Permissions mine, Permissions theirs) {
    return Permissions{(mine.bits & changed) | (theirs.bits & ~changed)};
  };
  return {edited.id, edited.for_member, merge(edited.allow, now.allow), merge(edited.deny, now.deny)};
}

Route<> set_overwrite(Snowflake channel, const PermissionOverwrite& before, const PermissionOverwrite& edited,
                      CheckedRights) {
  const auto merge = [before, edited](const Value& newest) {
    if (newest.is_null()) return fields_of(edited);
    PermissionOverwrite now;
    for (const Value& each : newest["permission_overwrites"].items())
      if (auto overwrite = taken<PermissionOverwrite>(each); overwrite && overwrite->id == edited.id) now = *overwrite;
    return fields_of(merged_overwrite(before, edited, now));
  };
  return among_permissions(channel,
                           Route<>(Put, path("/channels/{}/permissions/{}", channel, edited.id),
                                   Rebase{path("/channels/{}", channel).text, merge, permissions_record(channel)}));
}

Call any_set_overwrite(Snowflake channel, Snowflake target) {
  return among_permissions(channel, Route<>(Put, path("/channels/{}/permissions/{}", channel, target)));
}

Call any_sync(Snowflake channel) {
  return among_permissions(channel, Route<>(Patch, path("/channels/{}", channel), Changes()));
}

Route<> remove_overwrite(Snowflake channel, Snowflake target, CheckedRights) {
  return among_permissions(channel, Route<>(Delete, path("/channels/{}/permissions/{}", channel, target)));
}

Route<json::Value> sync_overwrites(Snowflake channel, const Channel& category, CheckedRights) {
  Value seen = list();
  for (const PermissionOverwrite& overwrite : category.permission_overwrites) seen.push(fields_of(overwrite));
  const auto copy = [seen = std::move(seen)](const Value& newest) {
    return object({{"permission_overwrites", newest.is_null() ? seen : newest["permission_overwrites"]}});
  };
  const Rebase rebase{path("/channels/{}", category.id).text, copy, permissions_record(category.id)};
  return among_permissions(channel, Route<json::Value>(Patch, path("/channels/{}", channel), rebase));
}

ForumTagEdit edit_of(const ForumTag& tag) {
  return {tag.id, tag.name, {tag.emoji_id, tag.emoji_name}, tag.moderated};
}

Route<json::Value> create_forum_tag(Snowflake channel, const ForumTagEdit& tag) {
  return {Post, path("/channels/{}/tags", channel), fields_of(tag)};
}

Route<json::Value> change_forum_tag(Snowflake channel, const ForumTagEdit& before, const ForumTagEdit& edited) {
  const auto merge = [before, edited](const Value& newest) {
    ForumTagEdit now = before;
    for (const Value& each : newest["available_tags"].items())
      if (const auto tag = taken<ForumTag>(each); tag && tag->id == edited.id) now = edit_of(*tag);
    return fields_of(ForumTagEdit{edited.id, base::merged(before.name, edited.name, now.name),
                                  base::merged(before.emoji, edited.emoji, now.emoji),
                                  base::merged(before.moderated, edited.moderated, now.moderated)});
  };
  return {Put, path("/channels/{}/tags/{}", channel, *edited.id), Rebase{path("/channels/{}", channel).text, merge}};
}

Route<> delete_forum_tag(Snowflake channel, Snowflake tag) {
  return {Delete, path("/channels/{}/tags/{}", channel, tag)};
}

}
