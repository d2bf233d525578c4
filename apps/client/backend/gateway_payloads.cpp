#include "backend/gateway_payloads.h"

#include "discord/gateway/protocol.h"

namespace backend {
namespace {

using json::object, json::Value;
using enum discord::gateway::Op;

Value payload(discord::gateway::Op op, Value d) {
  return object({{"op", int(op)}, {"d", std::move(d)}});
}

Value subscriptions(Value servers) {
  return payload(OP_SUBSCRIBE, object({{"subscriptions", std::move(servers)}}));
}

}

Value member_list_subscription(const commands::SubscribeMemberList& subscribe) {
  constexpr uint32_t WINDOW = 100;
  Value windows = json::list();
  for (uint32_t first = 0; first < subscribe.windows * WINDOW; first += WINDOW)
    windows.push(json::list({first, first + WINDOW - 1}));
  const auto wishes = [](Value channels) {
    return object({{"typing", true},
                   {"threads", true},
                   {"activities", true},
                   {"member_updates", false},
                   {"members", json::list()},
                   {"channels", std::move(channels)},
                   {"thread_member_lists", json::list()}});
  };
  Value servers = object({{to_string(subscribe.guild), wishes(object({{to_string(subscribe.channel), windows}}))}});
  if (subscribe.given_up) servers.set(to_string(*subscribe.given_up), wishes(object({})));
  return subscriptions(std::move(servers));
}

Value guild_subscription(const commands::SubscribeToGuild& subscribe) {
  const Value wishes = object({{"typing", true}, {"threads", true}, {"activities", true}});
  return subscriptions(object({{to_string(subscribe.guild), wishes}}));
}

Value member_request(const commands::RequestGuildMembers& request) {
  return payload(OP_MEMBERS, object({{"guild_id", request.guild}, {"user_ids", request.users}, {"presences", true}}));
}

Value member_search(const commands::SearchGuildMembers& search) {
  constexpr int MOST_FOUND = 25;
  return payload(OP_MEMBERS, object({{"guild_id", search.guild},
                                     {"query", search.query},
                                     {"limit", MOST_FOUND},
                                     {"presences", true},
                                     {"nonce", search.query}}));  // a refusal names it
}

Value sounds_request(const commands::RequestSoundboardSounds& request) {
  return payload(OP_SOUNDS, object({{"guild_ids", request.guilds}}));
}

Value voice_state_payload(const commands::UpdateVoiceState& state, bool self_video) {
  return payload(OP_VOICE_STATE, object({{"guild_id", state.guild},
                                         {"channel_id", state.channel},
                                         {"self_mute", state.self_mute},
                                         {"self_deaf", state.self_deaf},
                                         {"self_video", self_video}}));
}

Value create_stream(const commands::CreateStream& create) {
  Value stream = object(
      {{"type", create.guild ? "guild" : "call"}, {"channel_id", create.channel}, {"preferred_region", nullptr}});
  if (create.guild) stream.set("guild_id", *create.guild);
  return payload(OP_STREAM_CREATE, std::move(stream));
}

Value watch_stream(const commands::WatchStream& watch) {
  return payload(OP_STREAM_WATCH, object({{"stream_key", watch.stream_key}}));
}

Value delete_stream(const commands::DeleteStream& gone) {
  return payload(OP_STREAM_DELETE, object({{"stream_key", gone.stream_key}}));
}

Value set_stream_paused(const commands::SetStreamPaused& pause) {
  return payload(OP_STREAM_SET_PAUSED, object({{"stream_key", pause.stream_key}, {"paused", pause.paused}}));
}

}
