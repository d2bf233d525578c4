#include "discord/testing/gateway.h"

#include <zlib.h>

#include "base/json/parse.h"
#include "base/text/strings.h"
#include "discord/gateway/protocol.h"
#include "discord/testing/hosts.h"
#include "discord/testing/member_list.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"
#include "discord/testing/voice_states.h"

namespace discord::testing {

using namespace gateway;

namespace {

class Deflater {
 public:
  Deflater() { deflateInit(&stream_, Z_DEFAULT_COMPRESSION); }
  ~Deflater() { deflateEnd(&stream_); }
  Deflater(const Deflater&) = delete;

  std::string pack(std::string_view text) {
    std::string packed(text.size() + 1024, '\0');
    stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
    stream_.avail_in = uInt(text.size());
    stream_.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream_.avail_out = uInt(packed.size());
    deflate(&stream_, Z_SYNC_FLUSH);
    packed.resize(packed.size() - stream_.avail_out);
    return packed;
  }

 private:
  z_stream stream_{};
};

}

struct Gateway::Line {
  void send(const std::string& payload) {
    if (deflater)
      socket.send(deflater->pack(payload), true);
    else
      socket.send(payload);
  }
  void send(int op, json::Value d) { send(to_text(json::object({{"op", op}, {"d", std::move(d)}}))); }
  void answer_heartbeats() {
    for (; heartbeats > 0; --heartbeats) send(OP_HEARTBEAT_HEARD, {});
  }

  net::WebSocket socket;
  std::unique_ptr<Deflater> deflater;
  int heartbeats = 0;  // without an answer yet
};

struct Gateway::Session {
  struct Subscription {
    Snowflake channel;
    json::Value ranges, last_sent;
  };

  std::string id;
  Snowflake person;
  json::Value presence;            // as the client told it last
  std::deque<std::string> sent{};  // the first one has the sequence 1
  size_t delivered = 0;            // how many of them
  size_t greeted = 0;              // how many up to the last READY or RESUMED: they are never sent again
  std::shared_ptr<Line> line{};    // null while the client is away
  std::map<Snowflake, Subscription> member_lists{};  // by guild
  std::map<Snowflake, std::chrono::steady_clock::time_point> answered_members{};
};

Gateway::Gateway(World& world) : world_(world) {}

json::Value Gateway::as_sent(const json::Value& payload) const {
  json::Value sent = made_sloppy(payload, sloppiness);
  return mutate ? mutate(sent) : sent;
}

void Gateway::send(Session& session, std::string_view name, const json::Value& data) {
  if (name == "GUILD_DELETE") session.member_lists.erase(id_of(data["id"]));  // also sent in an outage
  session.sent.push_back(to_text(
      json::object({{"op", int(OP_DISPATCH)}, {"t", name}, {"s", session.sent.size() + 1}, {"d", as_sent(data)}})));
  deliver(session);
}

void Gateway::deliver(Session& session) {
  while (session.line && !holds_ && session.delivered < session.sent.size())
    session.line->send(session.sent[session.delivered++]);
  if (session.line && !holds_) session.line->answer_heartbeats();
}

void Gateway::hold(bool holds) {
  holds_ = holds;
  for (const auto& [id, session] : sessions_) deliver(*session);
}

std::shared_ptr<Gateway::Session> Gateway::identify(const json::Value& d, const std::shared_ptr<Line>& line) {
  const Person* const person = world_.person_by_token(d["token"].text());
  if (!person) return nullptr;
  auto session = std::make_shared<Session>(text::random_hex(16), person->id, d["presence"]);
  session->line = line;
  sessions_[session->id] = session;
  send(*session, "READY", ready(world_, *person, session->id));
  session->greeted = session->sent.size();
  send(*session, "READY_SUPPLEMENTAL", ready_supplemental(world_, *person));
  for (const json::Value& call : call_records(world_, person->id)) send(*session, "CALL_CREATE", call);
  set_presence(person->id, d["presence"]);
  return session;
}

std::shared_ptr<Gateway::Session> Gateway::resume(const json::Value& d, const std::shared_ptr<Line>& line) {
  const auto found = sessions_.find(std::string(d["session_id"].text()));
  const Person* const person = world_.person_by_token(d["token"].text());
  if (found == sessions_.end() || !person || found->second->person != person->id) return nullptr;
  const std::shared_ptr<Session> session = found->second;
  session->line = line;
  session->delivered = std::min<size_t>(d["seq"].integer().value_or(0), session->sent.size());
  session->delivered -= std::min(session->delivered - std::min(session->delivered, session->greeted), told_again);
  deliver(*session);
  send(*session, "RESUMED", json::object({}));
  session->greeted = session->sent.size();
  set_presence(person->id, session->presence);
  return session;
}

void Gateway::end(const Session& ended) {
  const auto session = sessions_.extract(ended.id);
  if (!session) return;
  leave_voice_with_session(world_, ended.person, ended.id);
  set_presence(ended.person, told_presence(ended.person));
}

void Gateway::set_presence(Snowflake id, json::Value presence) {
  Person& person = world_.people.at(id);
  person.presence = std::move(presence);
  world_.tell_all("PRESENCE_UPDATE", presence_record(person), id);
  update_member_lists();
}

json::Value Gateway::told_presence(Snowflake person) const {
  for (const auto& [id, session] : sessions_)
    if (session->person == person) return session->presence;
  return {};
}

void Gateway::hear(Session& session, int op, const json::Value& d) {
  if (op == OP_PRESENCE) set_presence(session.person, session.presence = d);
  if (op == OP_MEMBERS) {
    const json::Value& asked = d["guild_id"];
    const auto guild = world_.guilds.find(id_of(asked.items().empty() ? asked : asked.items()[0]));
    const auto now = std::chrono::steady_clock::now();
    auto& last = session.answered_members[id_of(asked)];
    if (const std::chrono::duration<double> left = last + between_member_requests - now; left.count() > 0) {
      const json::Value meta = json::object({{"guild_id", asked}, {"nonce", d["nonce"]}});
      return send(session, "RATE_LIMITED",
                  json::object({{"opcode", op}, {"retry_after", left.count()}, {"meta", meta}}));
    }
    last = now;
    if (guild != world_.guilds.end() && guild->second.members.contains(session.person))
      send(session, "GUILD_MEMBERS_CHUNK", member_chunk(world_, guild->second, d));
  }
  if (op == OP_SUBSCRIBE) {
    for (const auto& [guild, wishes] : d["subscriptions"].members()) {
      const auto& channels = wishes["channels"].members();
      if (channels.empty() && !wishes["channels"].is_null()) session.member_lists.erase(id_of(guild));
      for (const auto& [channel, ranges] : channels) {
        Session::Subscription& told = session.member_lists[id_of(guild)];
        // Asking for the same again brings nothing new.
        if (told.channel != id_of(channel) || told.ranges != ranges) told = {id_of(channel), ranges, {}};
      }
    }
    update_member_lists();
  }
  for (const Subject* subject : subjects())
    if (subject->hear) subject->hear(world_, world_.people.at(session.person), session.id, op, d);
}

net::Task<> Gateway::talk(net::WebSocket socket, bool compressed, std::string host) {
  constexpr uint16_t GOODBYE = 1000, GOING_AWAY = 1001, REFUSED = 4004, NOT_SIGNED_IN = 4003, NOT_JSON = 4002;
  constexpr auto PATIENCE = std::chrono::minutes(3);
  const auto line = std::make_shared<Line>(socket, compressed ? std::make_unique<Deflater>() : nullptr);
  line->send(OP_HELLO, json::object({{"heartbeat_interval", heartbeat_interval.count()}}));
  std::shared_ptr<Session> session;
  // This also happens when the task ends with its loop, which the socket must not outlive.
  const std::shared_ptr<void> leave(nullptr, [&](void*) {
    if (session && session->line == line) session->line = nullptr;
  });
  std::optional<uint16_t> code;
  while (true) {
    const auto message = co_await socket.receive();
    if (!message) code = message.error().code;
    if (!message) break;
    const auto payload = json::parse(message->bytes);
    if (!payload) socket.close(NOT_JSON);
    if (!payload) continue;
    const int op = int((*payload)["op"].integer().value_or(-1));
    const json::Value& d = (*payload)["d"];
    if (op == OP_HEARTBEAT) {
      ++line->heartbeats;
      if (!holds_) line->answer_heartbeats();
    } else if (op == OP_IDENTIFY) {
      session = host == RESUMING_HOST ? nullptr : identify(d, line);
      if (!session) socket.close(REFUSED);
    } else if (op == OP_RESUME) {
      session = host == GATEWAY_HOST ? nullptr : resume(d, line);
      if (!session) line->send(OP_INVALID_SESSION, false);
    } else if (session) {
      hear(*session, op, d);
    } else {
      socket.close(NOT_SIGNED_IN);
    }
  }
  if (!session || (session->line && session->line != line)) co_return;
  if (session->line && (code == GOODBYE || code == GOING_AWAY)) co_return end(*session);
  // A client that was cut off may come back. Until then, its person stays online.
  session->line = nullptr;
  const size_t greeted = session->greeted;
  co_await net::sleep(PATIENCE);
  if (!session->line && session->greeted == greeted) end(*session);
}

void Gateway::tell(Snowflake person, std::string_view name, const json::Value& data) {
  for (const auto& [id, session] : sessions_)
    if (session->person == person) send(*session, name, data);
}

void Gateway::update_member_lists() {
  for (const auto& [id, session] : sessions_)
    for (auto& [guild, subscription] : session->member_lists) {
      const auto channel = world_.channels.find(subscription.channel);
      if (channel == world_.channels.end() || channel->second.guild != guild) continue;
      if (channel->second.record.has("thread_metadata")) continue;  // the service has such lists for channels only
      if (!permissions_in(world_, channel->second, session->person).has(model::VIEW_CHANNEL)) continue;
      const json::Value list = member_list(world_, channel->second, subscription.ranges);
      if (std::exchange(subscription.last_sent, list) != list) send(*session, "GUILD_MEMBER_LIST_UPDATE", list);
    }
}

void Gateway::drop(std::optional<uint16_t> code) {
  for (const auto& [id, session] : sessions_) {
    if (!session->line) continue;
    if (code)
      session->line->socket.close(*code);
    else
      session->line->socket.cut();
    session->line = nullptr;
  }
}

void Gateway::forget() {
  drop({});
  while (!sessions_.empty()) end(*sessions_.begin()->second);
}

}
