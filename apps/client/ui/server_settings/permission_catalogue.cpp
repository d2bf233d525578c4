/*
 * Holds the table of permissions that settings pages list, grouped under titles, and the helpers
 * to search it and to switch one permission in a set of bits. Each entry names a permission, the
 * kinds of channel that can overwrite it, and its texts. Pages walk the groups, filter entries by
 * scope or search, and write the result back one bit at a time. The tables are constant and live
 * as long as the program, so spans and pointers into them stay valid.
 */
#include "ui/server_settings/permission_catalogue.h"

#include "base/text/search_text.h"

namespace ui::server_settings {
namespace {

using enum PermissionScope;

// A fifth text is the name used for a channel, where the permission has a narrower meaning:
// \"Manage Roles\" for the server is \"Manage Permissions\" in a channel. Entries without one use
// the same label in both places. Those with the scope Server have no channel bits, so applies_to
// is false for them whatever kind of channel is asked about.
constexpr PermissionEntry GENERAL[] = {
    {VIEW_CHANNEL, AnyChannel, "View Channels",
     "Allows members to view channels by default (excluding private channels).", "View Channel"},
    {MANAGE_CHANNELS, AnyChannel, "Manage Channels", "Allows members to create, edit, or delete channels.",
     "Manage Channel"},
    {MANAGE_ROLES, AnyChannel, "Manage Roles",
     "Allows members to create new roles and edit or delete roles lower than their highest role. Also allows members "
     "to change permissions of individual channels that they have access to.",
     "Manage Permissions"},
    {CREATE_GUILD_EXPRESSIONS, Server, "Create Expressions",
     "Allows members to add custom emoji, stickers, and sounds in this server."},
    {MANAGE_GUILD_EXPRESSIONS, Server, "Manage Expressions",
     "Allows members to edit or remove custom emoji, stickers, and sounds in this server."},
    {VIEW_AUDIT_LOG, Server, "View Audit Log",
     "Allows members to view a record of who made which changes in this server."},
    {VIEW_GUILD_INSIGHTS, Server, "View Server Insights",
     "Allows members to view Server Insights, which shows data on community growth, engagement, and more."},
    {MANAGE_WEBHOOKS, AnyChannel, "Manage Webhooks",
     "Allows members to create, edit, or delete webhooks, which can post messages from other apps or sites into this "
     "server."},
    {MANAGE_GUILD, Server, "Manage Server",
     "Allows members to change this server's name, switch regions, view all invites, add apps to this server and "
     "create and update AutoMod rules."},
};

// Only the invite permission can be overwritten in a channel. The others act on a member of the
// whole server, so their scope is Server.
constexpr PermissionEntry MEMBERSHIP[] = {
    {CREATE_INSTANT_INVITE, AnyChannel, "Create Invite", "Allows members to invite new people to this server."},
    {CHANGE_NICKNAME, Server, "Change Nickname",
     "Allows members to change their own nickname, a custom name for just this server."},
    {MANAGE_NICKNAMES, Server, "Manage Nicknames", "Allows members to change the nicknames of other members."},
    {KICK_MEMBERS, Server, "Kick, Approve, and Reject Members",
     "Kick will remove other members from this server. Kicked members will be able to rejoin if they have another "
     "invite."},
    {BAN_MEMBERS, Server, "Ban Members",
     "Allows members to permanently ban and delete the message history of other members from this server."},
    {MODERATE_MEMBERS, Server, "Timeout Members",
     "When you put a user in timeout they will not be able to send messages in chat, reply within threads, react to "
     "messages, or speak in voice or Stage channels."},
};

// The title speaks of text channels, but most entries have the scope AnyChannel and so apply to
// voice channels too. Just the four about threads are TextOnly: AnyChannel is 3 and VoiceOnly is
// 2, which share a bit, while TextOnly is 1 and shares none with VoiceOnly.
constexpr PermissionEntry TEXT_CHANNELS[] = {
    {SEND_MESSAGES, AnyChannel, "Send Messages and Create Posts",
     "Allows members to send messages in text channels and create posts in forum channels.", "Send Messages"},
    {SEND_MESSAGES_IN_THREADS, TextOnly, "Send Messages in Threads and Posts",
     "Allows members to send messages in threads and in posts on forum channels."},
    {CREATE_PUBLIC_THREADS, TextOnly, "Create Public Threads",
     "Allows members to create threads that everyone in a channel can view."},
    {CREATE_PRIVATE_THREADS, TextOnly, "Create Private Threads", "Allows members to create invite-only threads."},
    {EMBED_LINKS, AnyChannel, "Embed Links",
     "Allows links that members share to show embedded content in text channels."},
    {ATTACH_FILES, AnyChannel, "Attach Files", "Allows members to upload files or media in text channels."},
    {ADD_REACTIONS, AnyChannel, "Add Reactions",
     "Allows members to add new emoji reactions to a message. If this permission is disabled, members can still react "
     "using any existing reactions on a message."},
    {USE_EXTERNAL_EMOJIS, AnyChannel, "Use External Emoji",
     "Allows members to use emoji from other servers, if they're a Discord Nitro member."},
    {USE_EXTERNAL_STICKERS, AnyChannel, "Use External Stickers",
     "Allows members to use stickers from other servers, if they're a Discord Nitro member."},
    {MENTION_EVERYONE, AnyChannel, "Mention @everyone, @here, and All Roles",
     "Allows members to use @everyone or @here, and to @mention all roles, even if the role's \"Allow anyone to "
     "mention this role\" permission is disabled."},
    {MANAGE_MESSAGES, AnyChannel, "Manage Messages", "Allows members to delete messages by other members."},
    {PIN_MESSAGES, AnyChannel, "Pin Messages", "Allows members to pin or unpin any message."},
    {MANAGE_THREADS, TextOnly, "Manage Threads and Posts",
     "Allows members to rename, delete, close, and turn on slow mode for threads and posts. They can also view private "
     "threads."},
    {READ_MESSAGE_HISTORY, AnyChannel, "Read Message History",
     "Allows members to read previous messages sent in channels. If this permission is disabled, members only see "
     "messages sent while they are online."},
    {SEND_TTS_MESSAGES, AnyChannel, "Send Text-to-Speech Messages",
     "Allows members to send text-to-speech messages by starting a message with /tts."},
    {SEND_VOICE_MESSAGES, AnyChannel, "Send Voice Messages", "Allows members to send voice messages."},
    {SEND_POLLS, AnyChannel, "Create Polls", "Allows members to create polls."},
};

// Every entry is VoiceOnly, so a text channel gets nothing from this group: 2 & 1 is 0. A page
// that filters by scope has to expect a group with no entries left.
constexpr PermissionEntry VOICE_CHANNELS[] = {
    {CONNECT, VoiceOnly, "Connect", "Allows members to join voice channels and hear others."},
    {SPEAK, VoiceOnly, "Speak",
     "Allows members to talk in voice channels. If this permission is disabled, members are default muted until "
     "somebody with the \"Mute Members\" permission un-mutes them."},
    {STREAM, VoiceOnly, "Video", "Allows members to share their video, screen share, or stream a game in this server."},
    {USE_SOUNDBOARD, VoiceOnly, "Use Soundboard", "Allows members to send sounds from the server soundboard."},
    {USE_EXTERNAL_SOUNDS, VoiceOnly, "Use External Sounds",
     "Allows members to use sounds from other servers, if they're a Discord Nitro member."},
    {USE_VAD, VoiceOnly, "Use Voice Activity",
     "Allows members to speak in voice channels by simply talking. If disabled, members are required to use "
     "Push-to-talk."},
    {PRIORITY_SPEAKER, VoiceOnly, "Priority Speaker",
     "Allows members to be more easily heard in voice channels. When activated, the volume of others without this "
     "permission will be automatically lowered."},
    {MUTE_MEMBERS, VoiceOnly, "Mute Members", "Allows members to mute other members in voice channels for everyone."},
    {DEAFEN_MEMBERS, VoiceOnly, "Deafen Members",
     "Allows members to deafen other members in voice channels, which means they won't be able to speak or hear "
     "others."},
    {MOVE_MEMBERS, VoiceOnly, "Move Members",
     "Allows members to disconnect or move other members between voice channels that the member with this permission "
     "has access to."},
    {SET_VOICE_CHANNEL_STATUS, VoiceOnly, "Set Voice Channel Status",
     "Allows members to create and edit voice channel status."},
};

// All of these can be overwritten in text and voice channels alike.
constexpr PermissionEntry APPS[] = {
    {USE_APPLICATION_COMMANDS, AnyChannel, "Use Application Commands",
     "Allows members to use commands from applications, including slash commands and context menu commands."},
    {USE_EMBEDDED_ACTIVITIES, AnyChannel, "Use Activities", "Allows members to use Activities in this server."},
    {USE_EXTERNAL_APPS, AnyChannel, "Use External Apps",
     "Allows apps that members have added to their account to post messages in this server."},
};

// Stage channels count as voice channels here, as PermissionScope has no bit of their own for
// them.
constexpr PermissionEntry STAGES[] = {
    {REQUEST_TO_SPEAK, VoiceOnly, "Request to Speak",
     "Allows requests to speak in Stage channels. Stage moderators manually approve or deny each request."},
};

// Offered for the server and for voice channels, but not for text channels.
constexpr PermissionEntry EVENTS[] = {
    {CREATE_EVENTS, VoiceOnly, "Create Events", "Allows members to create events."},
    {MANAGE_EVENTS, VoiceOnly, "Manage Events", "Allows members to edit and cancel events."},
};

// Has the scope Server, so no channel can grant or deny it. It stands in a group of its own at the
// end of the list.
constexpr PermissionEntry ADVANCED[] = {
    {ADMINISTRATOR, Server, "Administrator",
     "Members with this permission will have every permission and will also bypass all channel specific permissions or "
     "restrictions. This is a dangerous permission to grant."},
};

// The order here is the order of permission_groups(). A new table must be added here as well, or
// nothing outside this namespace can reach it. Each group holds a span over its table, not a copy,
// so the length follows when an entry is added.
constexpr PermissionGroup GROUPS[] = {
    {"General Server Permissions", GENERAL},
    {"Membership Permissions", MEMBERSHIP},
    {"Text Channel Permissions", TEXT_CHANNELS},
    {"Voice Channel Permissions", VOICE_CHANNELS},
    {"Apps Permissions", APPS},
    {"Stage Channel Permissions", STAGES},
    {"Events Permissions", EVENTS},
    {"Advanced Permissions", ADVANCED},
};

}

// The span points at static data, so callers may keep it and the addresses of its entries.
std::span<const PermissionGroup> permission_groups() {
  return GROUPS;
}

// Tries the English label and then the translated one, so a search works in either language. The
// description and the channel's label aren't searched.
bool permission_matches(const text::SearchText& query, const PermissionEntry& entry) {
  return query.is_in(entry.label) || query.is_in(i18n::translate(entry.label));
}

// Changes one bit and leaves the others as they were, including those that the catalogue doesn't
// list. Setting a bit that is already set, or clearing one that isn't, changes nothing.
void set_permission(Permissions& permissions, Permission permission, bool on) {
  // A Permission is a position, not a mask: position 3 gives 8, which turns 5 into 13 when on and
  // 13 back into 5 when off. The 1 must be 64 bits wide, since shifting a 32-bit one by 32 or more
  // is undefined.
  const uint64_t bit = uint64_t{1} << permission;
  permissions.bits = on ? permissions.bits | bit : permissions.bits & ~bit;
}

}
