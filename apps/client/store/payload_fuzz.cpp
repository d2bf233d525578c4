#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/notification_settings.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/typing.h"
#include "store/voice_states.h"

// Lines of dispatches: a letter for its kind, then its payload. Whatever the service sends, the store must not crash.
namespace {

using store::AsOf, store::Snowflake, store::Store;

void sign_in(Store& store, json::Reader& reader, AsOf) {
  store::apply_ready(store, reader);
}
void member_update(Store& store, json::Reader& reader, AsOf as_of) {
  store::apply_member_update(store, {10}, reader, as_of);
}
void voice_state(Store& store, json::Reader& reader, AsOf as_of) {
  store::apply_voice_state(store, {}, reader, as_of);
}
void channel_update(Store& store, json::Reader& reader, AsOf as_of) {
  store::apply_channel_update(store, reader, as_of);
}
void recipient_add(Store& store, json::Reader& reader, AsOf as_of) {
  store::apply_recipient_change(store, "CHANNEL_RECIPIENT_ADD", reader, as_of);
}
void reaction_add(Store& store, json::Reader& reader, AsOf as_of) {
  store::apply_reaction_event(store, "MESSAGE_REACTION_ADD", reader, as_of);
}
void many(Store& store, json::Reader& reader, AsOf as_of) {
  store::apply_many_event(store, {}, reader, as_of);
}
void guild_delete(Store& store, json::Reader& reader, AsOf as_of) {
  store::apply_guild_delete(store, reader.get<Snowflake>("id"), as_of);
}
void message_page(Store& store, json::Reader& reader, AsOf) {
  std::vector<store::Message> page;
  if (read(reader, page)) store::apply_message_page(store, {20}, {}, std::move(page));
}

constexpr void (*KINDS[])(Store&, json::Reader&, AsOf) = {
    sign_in,
    store::apply_ready_supplemental,
    store::apply_guild_create,
    store::apply_guild_update,
    store::apply_role_update,
    store::apply_role_delete,
    store::apply_thread_list_sync,
    store::apply_presence,
    store::apply_thread_members_update,
    store::apply_member_list_update,
    store::apply_passive_update,
    store::apply_guild_settings_update,
    store::apply_relationship,
    store::apply_message_ack,
    store::apply_sessions_replace,
    store::apply_typing_start,
    member_update,
    voice_state,
    channel_update,
    recipient_add,
    reaction_add,
    many,
    guild_delete,
    message_page,
};

}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  std::string_view text(reinterpret_cast<const char*>(bytes), size);
  Store store;
  json::Reader ready(R"({"user": {"id": "1", "username": "me"}, "merged_members": [[{"user_id": "1", "roles": ["11"]}]],
    "guilds": [{"id": "10", "roles": [{"id": "10"}, {"id": "11"}], "channels": [{"id": "20", "type": 0, "name": "talk"}],
      "threads": [{"id": "21", "type": 11, "parent_id": "20", "member": {}}]}],
    "private_channels": [{"id": "30", "type": 1, "recipients": [{"id": "2", "username": "ana"}]}]})");
  store::apply_ready(store, ready);
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(text.size(), line.size() + 1));
    if (line.empty()) continue;
    json::Reader reader(line.substr(1));
    KINDS[uint8_t(line[0] - 'a') % std::size(KINDS)](store, reader, AsOf::now());
    for (const auto& [id, guild] : store->guilds) {
      store::guild_channel_tree(store, id);
      store::guild_has_unread(store, id);
      store::guild_voice_summary(store, id);
    }
    store::conversations(store);
    store::channel_muted(store, {20});
    store::notification_level(store, {20});
  }
  return 0;
}
