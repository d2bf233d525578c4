#include "discord/testing/gateway.h"

#include <zlib.h>

#include "base/json/reader.h"
#include "base/text/strings.h"
#include "discord/gateway/protocol.h"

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

  net::WebSocket socket;
  std::unique_ptr<Deflater> deflater;
};

struct Gateway::Session {
  void send(std::string_view name, const json::Value& data) {
    sent.push_back(to_text(json::object({{"op", int(OP_DISPATCH)}, {"t", name}, {"s", sent.size() + 1}, {"d", data}})));
    if (line) line->send(sent.back());
  }

  std::string id;
  Snowflake person;
  std::deque<std::string> sent;  // the first one has the sequence 1
  std::shared_ptr<Line> line;    // null while the client is away
};

Gateway::Gateway(World& world) : world_(world) {}

std::shared_ptr<Gateway::Session> Gateway::identify(const json::Value& d, const std::shared_ptr<Line>& line) {
  const Person* const person = world_.person_by_token(d["token"].text());
  if (!person) return nullptr;
  auto session = std::make_shared<Session>(text::random_hex(16), person->id);
  session->line = line;
  sessions_[session->id] = session;
  session->send("READY", world_.ready(*person, session->id));
  session->send("READY_SUPPLEMENTAL", world_.ready_supplemental());
  set_presence(person->id, d["presence"]);
  return session;
}

std::shared_ptr<Gateway::Session> Gateway::resume(const json::Value& d, const std::shared_ptr<Line>& line) {
  const auto found = sessions_.find(std::string(d["session_id"].text()));
  const Person* const person = world_.person_by_token(d["token"].text());
  if (found == sessions_.end() || !person || found->second->person != person->id) return nullptr;
  const std::shared_ptr<Session> session = found->second;
  for (size_t i = d["seq"].whole().value_or(0); i < session->sent.size(); ++i) line->send(session->sent[i]);
  session->line = line;
  session->send("RESUMED", json::object({}));
  return session;
}

void Gateway::set_presence(Snowflake person, json::Value presence) {
  world_.people[person].presence = presence;
  world_.tell_all("PRESENCE_UPDATE",
                  json::object({{"user", json::object({{"id", person}})},
                                {"status", presence.is_null() ? json::Value("offline") : presence["status"]},
                                {"activities", presence.is_null() ? json::list() : presence["activities"]}}),
                  person);
  for (const Snowflake server : world_.guild_ids())
    world_.tell_all("GUILD_MEMBER_LIST_UPDATE", world_.member_list(server));
}

void Gateway::hear(const Session& session, int op, const json::Value& d) {
  constexpr int REQUEST_MEMBERS = 8, SUBSCRIBE = 37;
  if (op == OP_PRESENCE) set_presence(session.person, d);
  if (op == REQUEST_MEMBERS) {
    const json::Value& asked = d["guild_id"];
    const auto guild = model::id_from(asked.kind() == json::Kind::List ? asked.items()[0] : asked);
    json::Value chunk = world_.members(guild.value_or(Snowflake{}),
                                       d["user_ids"].as<std::vector<Snowflake>>().value_or(std::vector<Snowflake>()));
    chunk.set("nonce", d["nonce"]);
    tell(session.person, "GUILD_MEMBERS_CHUNK", chunk);
  }
  if (op == SUBSCRIBE)
    for (const json::Member& guild : d["subscriptions"].members())
      if (const auto id = model::id_from(guild.key))
        tell(session.person, "GUILD_MEMBER_LIST_UPDATE", world_.member_list(*id));
}

net::Task<> Gateway::talk(net::WebSocket socket, bool compressed) {
  constexpr uint16_t REFUSED = 4004, NOT_SIGNED_IN = 4003, NOT_JSON = 4002;
  const auto line = std::make_shared<Line>(socket, compressed ? std::make_unique<Deflater>() : nullptr);
  line->send(OP_HELLO, json::object({{"heartbeat_interval", heartbeat_interval.count()}}));
  std::shared_ptr<Session> session;
  while (const auto message = co_await socket.receive()) {
    const auto payload = json::parse(message->bytes);
    if (!payload) socket.close(NOT_JSON);
    if (!payload) continue;
    const int op = int((*payload)["op"].whole().value_or(-1));
    const json::Value& d = (*payload)["d"];
    if (op == OP_HEARTBEAT) {
      line->send(OP_HEARTBEAT_HEARD, {});
    } else if (op == OP_IDENTIFY) {
      session = identify(d, line);
      if (!session) socket.close(REFUSED);
    } else if (op == OP_RESUME) {
      session = resume(d, line);
      if (!session) line->send(OP_INVALID_SESSION, false);
    } else if (session) {
      hear(*session, op, d);
    } else {
      socket.close(NOT_SIGNED_IN);
    }
  }
  if (session && session->line == line) {
    session->line = nullptr;
    set_presence(session->person, {});
  }
}

void Gateway::tell(Snowflake person, std::string_view name, const json::Value& data) {
  for (const auto& [id, session] : sessions_)
    if (session->person == person) session->send(name, data);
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
  sessions_.clear();
}

}
