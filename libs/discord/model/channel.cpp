#include "discord/model/channel.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields thread_metadata_fields{
    json::field<&ThreadMetadata::archived>("archived"),
    json::field<&ThreadMetadata::locked>("locked"),
    // Unused, but it has a place when the record comes as a list.
    json::Field<ThreadMetadata>{"create_timestamp",
                                [](json::Reader& reader, ThreadMetadata&) {
                                  reader.skip();
                                  return !reader.failed();
                                }},
    json::nullable<&ThreadMetadata::auto_archive_duration>("auto_archive_duration"),
    json::nullable<&ThreadMetadata::archive_timestamp>("archive_timestamp"),
};

constexpr json::Fields forum_tag_fields{
    json::field<&ForumTag::id>("id"),
    json::field<&ForumTag::name>("name"),
    json::nullable<&ForumTag::moderated>("moderated"),
    json::field<&ForumTag::emoji_id>("emoji_id"),
    json::nullable<&ForumTag::emoji_name>("emoji_name"),
};

constexpr json::Fields default_reaction_fields{
    json::field<&DefaultReaction::emoji_id>("emoji_id"),
    json::nullable<&DefaultReaction::emoji_name>("emoji_name"),
};

constexpr json::Fields channel_fields{
    json::field<&Channel::id>("id"),
    json::field<&Channel::type>("type"),
    json::field<&Channel::guild_id>("guild_id"),
    json::nullable<&Channel::name>("name"),
    json::field<&Channel::topic>("topic"),
    json::field<&Channel::bitrate>("bitrate"),
    json::nullable<&Channel::user_limit>("user_limit"),
    json::field<&Channel::position>("position"),
    json::field<&Channel::parent_id>("parent_id"),
    json::field<&Channel::recipients>("recipients"),
    json::field<&Channel::icon>("icon"),
    json::field<&Channel::permission_overwrites>("permission_overwrites"),
    json::field<&Channel::last_message_id>("last_message_id"),
    json::nullable<&Channel::message_count>("message_count"),
    json::field<&Channel::nsfw>("nsfw"),
    json::field<&Channel::rate_limit_per_user>("rate_limit_per_user"),
    json::field<&Channel::is_message_request>("is_message_request"),
    json::field<&Channel::is_message_request_timestamp>("is_message_request_timestamp"),
    json::field<&Channel::is_spam>("is_spam"),
    json::nullable<&Channel::flags>("flags"),
    json::field<&Channel::owner_id>("owner_id"),
    json::field<&Channel::thread_metadata>("thread_metadata"),
    json::nullable<&Channel::applied_tags>("applied_tags"),
    json::nullable<&Channel::available_tags>("available_tags"),
    json::field<&Channel::default_sort_order>("default_sort_order"),
    json::field<&Channel::default_reaction_emoji>("default_reaction_emoji"),
    json::field<&Channel::default_forum_layout>("default_forum_layout"),
    json::field<&Channel::default_tag_setting>("default_tag_setting"),
    json::nullable<&Channel::default_thread_rate_limit_per_user>("default_thread_rate_limit_per_user"),
    json::field<&Channel::default_auto_archive_duration>("default_auto_archive_duration"),
};

const json::Table ThreadMetadata::table = json::table<thread_metadata_fields>;
const json::Table ForumTag::table = json::table<forum_tag_fields>;
const json::Table DefaultReaction::table = json::table<default_reaction_fields>;
const json::Table Channel::table = json::table<channel_fields>;

}
