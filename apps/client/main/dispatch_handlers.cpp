// clang-format off: this file merges by union, so it holds its table, one line an entry, and nothing else
#include "main/dispatch_handlers.h"

#include "app/dispatches/messages.h"
#include "app/dispatches/ready.h"
#include "app/dispatches/store_dispatches.h"
#include "app/member_requests.h"
#include "app/messages/read_marks.h"
#include "app/people/invites.h"
#include "app/settings/user_settings.h"
#include "calls/dispatches.h"
#include "calls/golive/streams.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/notification_settings.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/typing.h"
#include "ui/chat/header/pins.h"
#include "ui/compose_tools/command_suggestions.h"
#include "ui/interactions/interactions.h"
#include "ui/profile/sections/note.h"
#include "ui/server_events/event_wizard.h"
#include "ui/settings/connections/authorise.h"
#include "ui/soundboard/sound_lists.h"

namespace client {
namespace {

// Gives the optional third value of an entry a readable name; an entry without it gets the default
// of DispatchHandler. The value belongs to the entry and not to the function:
// store::apply_reaction_event has it for MESSAGE_REACTION_ADD and MESSAGE_REACTION_REMOVE, but not
// for MESSAGE_REACTION_REMOVE_ALL or MESSAGE_REACTION_REMOVE_EMOJI. So a new entry can't simply
// copy it from another line with the same function. Neither does the end of a name decide it, as
// MESSAGE_POLL_VOTE_REMOVE has it and RELATIONSHIP_REMOVE doesn't.
constexpr bool TELLS_STATE = true;

// The name of a dispatch -> the function that handles it. One line each, by name.
constexpr DispatchHandler DISPATCH_HANDLERS[] = {
    {"CALL_CREATE", voice_call::call_changed},
    {"CALL_DELETE", voice_call::call_ended},
    {"CALL_UPDATE", voice_call::call_changed},
    {"CHANNEL_CREATE", app::channel_changed, TELLS_STATE},
    {"CHANNEL_DELETE", app::channel_deleted},
    {"CHANNEL_PINS_UPDATE", ui::chat::pins::pins_changed},
    {"CHANNEL_RECIPIENT_ADD", store::apply_recipient_change},
    {"CHANNEL_RECIPIENT_REMOVE", store::apply_recipient_change},
    {"CHANNEL_UPDATE", app::channel_changed, TELLS_STATE},
    {"GUILD_BAN_ADD", app::member_banned},
    {"GUILD_APPLICATION_COMMAND_INDEX_UPDATE", ui::compose_tools::guild_commands_changed},
    {"GUILD_CREATE", app::guild_created},
    {"GUILD_DELETE", app::guild_deleted},
    {"GUILD_EMOJIS_UPDATE", store::apply_guild_update, TELLS_STATE},
    {"GUILD_MEMBERS_CHUNK", app::members_arrived},
    {"GUILD_MEMBER_ADD", app::member_changed, TELLS_STATE},
    {"GUILD_MEMBER_LIST_UPDATE", store::apply_member_list_update},
    {"GUILD_MEMBER_REMOVE", store::apply_member_remove},
    {"GUILD_MEMBER_UPDATE", app::member_changed, TELLS_STATE},
    {"GUILD_ROLE_CREATE", store::apply_role_update, TELLS_STATE},
    {"GUILD_ROLE_DELETE", store::apply_role_delete},
    {"GUILD_ROLE_UPDATE", store::apply_role_update, TELLS_STATE},
    {"GUILD_SCHEDULED_EVENT_CREATE", ui::server_events::event_changed},
    {"GUILD_SCHEDULED_EVENT_DELETE", ui::server_events::event_deleted},
    {"GUILD_SCHEDULED_EVENT_UPDATE", ui::server_events::event_changed},
    {"GUILD_SOUNDBOARD_SOUNDS_UPDATE", ui::soundboard::sounds_listed},
    {"GUILD_SOUNDBOARD_SOUND_CREATE", ui::soundboard::sound_changed},
    {"GUILD_SOUNDBOARD_SOUND_DELETE", ui::soundboard::sound_deleted},
    {"GUILD_SOUNDBOARD_SOUND_UPDATE", ui::soundboard::sound_changed},
    {"GUILD_STICKERS_UPDATE", store::apply_guild_update, TELLS_STATE},
    {"GUILD_UPDATE", store::apply_guild_update, TELLS_STATE},
    {"INTERACTION_CREATE", ui::interactions::interaction_accepted},
    {"INTERACTION_FAILURE", ui::interactions::interaction_failed},
    {"INTERACTION_MODAL_CREATE", ui::interactions::form_arrived},
    {"INTERACTION_SUCCESS", ui::interactions::interaction_succeeded},
    {"INVITE_DELETE", app::invite_deleted},
    {"MESSAGE_ACK", app::read_state_told},
    {"MESSAGE_CREATE", app::message_created},
    {"MESSAGE_DELETE", app::message_deleted},
    {"MESSAGE_DELETE_BULK", app::messages_deleted},
    {"MESSAGE_POLL_VOTE_ADD", store::apply_poll_vote, TELLS_STATE},
    {"MESSAGE_POLL_VOTE_ADD_MANY", store::apply_many_event, TELLS_STATE},
    {"MESSAGE_POLL_VOTE_REMOVE", store::apply_poll_vote, TELLS_STATE},
    {"MESSAGE_REACTION_ADD", store::apply_reaction_event, TELLS_STATE},
    {"MESSAGE_REACTION_ADD_MANY", store::apply_many_event, TELLS_STATE},
    {"MESSAGE_REACTION_REMOVE", store::apply_reaction_event, TELLS_STATE},
    {"MESSAGE_REACTION_REMOVE_ALL", store::apply_reaction_event},
    {"MESSAGE_REACTION_REMOVE_EMOJI", store::apply_reaction_event},
    {"MESSAGE_UPDATE", app::message_updated},
    {"PASSIVE_UPDATE_V2", store::apply_passive_update, TELLS_STATE},
    {"PRESENCE_UPDATE", app::presence_changed},
    {"RATE_LIMITED", app::members_refused},
    {"READY_SUPPLEMENTAL", voice_call::all_told},
    {"RELATIONSHIP_ADD", store::apply_relationship, TELLS_STATE},
    {"RELATIONSHIP_REMOVE", store::remove_relationship},
    {"RELATIONSHIP_UPDATE", store::apply_relationship, TELLS_STATE},
    {"SESSIONS_REPLACE", store::apply_sessions_replace},
    {"SOUNDBOARD_SOUNDS", ui::soundboard::sounds_listed},
    {"STREAM_CREATE", golive::stream_created},
    {"STREAM_DELETE", golive::stream_deleted},
    {"STREAM_SERVER_UPDATE", golive::stream_server_changed},
    {"STREAM_UPDATE", golive::stream_changed},
    {"THREAD_CREATE", app::channel_changed, TELLS_STATE},
    {"THREAD_DELETE", app::channel_deleted},
    {"THREAD_LIST_SYNC", app::threads_listed},
    {"THREAD_MEMBERS_UPDATE", store::apply_thread_members_update},
    {"THREAD_MEMBER_UPDATE", store::apply_thread_member_update, TELLS_STATE},
    {"THREAD_UPDATE", app::channel_changed, TELLS_STATE},
    {"TYPING_START", store::apply_typing_start},
    {"USER_CONNECTIONS_CALLBACK", ui::settings::connections::handle_connection_callback},
    {"USER_CONNECTIONS_UPDATE", ui::compose_tools::connections_changed},
    {"USER_GUILD_SETTINGS_UPDATE", store::apply_guild_settings_update, TELLS_STATE},
    {"USER_NOTE_UPDATE", ui::profile::note_changed, TELLS_STATE},
    {"USER_SETTINGS_PROTO_UPDATE", app::user_settings_changed, TELLS_STATE},
    {"USER_UPDATE", app::own_user_changed, TELLS_STATE},
    {"VOICE_CHANNEL_EFFECT_SEND", ui::soundboard::effect_sent},
    {"VOICE_SERVER_UPDATE", voice_call::voice_server_changed},
    {"VOICE_STATE_UPDATE", voice_call::voice_state_changed, TELLS_STATE},
    {"VOICE_STATE_UPDATE_BATCH", voice_call::voice_states_changed, TELLS_STATE},
};

}

// The one way to the table from outside, since the array has internal linkage. Several names may
// lead to the same function, so a change to one handler can reach further than its name suggests:
// app::channel_changed also serves THREAD_CREATE and THREAD_UPDATE, and store::apply_many_event
// takes both poll votes and reactions. Whoever changes such a function has to look up each of its
// lines in the table first. The handlers come from the store, app, call and interface code, and
// this table is where their functions are tied to the names.
std::span<const DispatchHandler> dispatch_handlers() {
  // The span points at the array itself and copies nothing. That is sound because the array has
  // static storage and lasts as long as the program, so a caller may keep the span. Its length
  // comes from the array's type, so a line added to the table needs no count to be changed. The
  // table is also constant from compile time on, which means that it can be read even while other
  // globals are still being set up, and that callers can't alter an entry through the span.
  return DISPATCH_HANDLERS;
}

}
