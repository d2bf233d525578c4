/*
 * Runs the gateway side of the voice server: it accepts a WebSocket, takes an identify or a resume
 * as the first message, and acts on later ones until the socket ends. talk() leads to listen(),
 * which gets a Client from greet() and passes messages on to take_message(). A client gets Ready,
 * discovers its address over UDP and selects a protocol; only then has it a cipher and is
 * introduced to its room. Numbered signals are kept until acknowledged, so that a resume can
 * repeat what was missed. A wrong verdict on a message removes the client through complain().
 */
#include <algorithm>
#include <random>

#include <fmt/format.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "voice/testing/voice_server/state.h"
#include "voice/transport/wire.h"

// The voice gateway, version 8.
namespace voice::testing::server {
namespace {

using json::object;
using json::Value;
using Socket = std::shared_ptr<net::WebSocket>;

constexpr std::chrono::seconds TIME_TO_RESUME{10}, LONGEST_SILENCE{40};
// One key serves both directions. Starting at half the range keeps the server's counters apart
// from those of a client that counts up from zero.
constexpr uint32_t FIRST_COUNTER = 1u << 31;

Time now() {
  return Time::clock::now();
}

// Keeps the order: the step waits behind what the knob still holds back.
void on_socket(State& state, Client& client, std::function<void(const net::WebSocket&)> step) {
  if (!client.socket) return;
  const auto delay = state.knobs[client.user].signal_delay;
  if (delay.count() == 0 && client.signals_held == 0) return step(*client.socket);
  ++client.signals_held;
  // If the delay drops from 500 ms to 0 while a signal is held, the next one is due no earlier
  // than that signal.
  client.last_signal_due = std::max(client.last_signal_due, now() + delay);
  // The socket is the one of this moment: after a resume, a held signal still goes to the old
  // socket, and a numbered one reaches the new socket from unacknowledged.
  state.at(client.last_signal_due, [held = client.shared_from_this(), socket = client.socket, step] {
    --held->signals_held;
    step(*socket);
  });
}

void write(State& state, Client& client, net::SocketMessage message) {
  on_socket(state, client,
            [message = std::move(message)](const auto& socket) { socket.send(message.bytes, message.binary); });
}

std::string unnumbered(Signal::Op op, Value fields) {
  return to_text(object({{"op", int(op)}, {"d", std::move(fields)}}));
}

void tell(State& state, Client& client, Signal signal) {
  const uint16_t sequence = uint16_t(++client.signals_sent);
  net::SocketMessage message{.binary = signal.binary.has_value()};
  if (signal.binary) {
    append_u16(message.bytes, sequence);
    message.bytes += char(signal.op) + *signal.binary;
    const bool is_transition = signal.op == Signal::AnnounceCommit || signal.op == Signal::Welcome;
    // The knob is spent only on a commit or a welcome. The spoiled bytes are also what is kept, so
    // a resume repeats them.
    if (is_transition && std::exchange(state.knobs[client.user].spoils_next_commit, false)) message.bytes.back() ^= 1;
  } else {
    message.bytes = to_text(object({{"op", int(signal.op)}, {"d", std::move(signal.fields)}, {"seq", sequence}}));
  }
  // Kept even when there is no socket to write to, which is how signals sent during a cut reach
  // the client on resume.
  client.unacknowledged.push_back({sequence, message});
  write(state, client, std::move(message));
}

void tell(State& state, Client& client, Signal::Op op, Value fields) {
  tell(state, client, {.op = op, .fields = std::move(fields)});
}

void tell_others(State& state, const Client& client, Signal::Op op, const Value& fields) {
  for (Client* other : client.room->others(client)) tell(state, *other, op, fields);
}

// Called after everything that the group is told, since it may have to go on by itself later.
void watch_group(State& state, Room& room) {
  const auto due = room.group ? room.group->wake_at() : std::nullopt;
  if (!due) return;
  state.at(*due, [&state, id = room.id, due] {
    const auto found = state.rooms.find(id);
    // Each call with a deadline sets a step of its own, and by then the deadline may have moved or
    // the room may be gone. A step whose due no longer matches does nothing.
    if (found == state.rooms.end() || !found->second.group || found->second.group->wake_at() != due) return;
    found->second.group->wake(now());
    watch_group(state, found->second);
  });
}

Room& open_room(State& state, const Ticket& ticket) {
  const auto [place, is_new] = state.rooms.try_emplace({ticket.server, ticket.group});
  Room& room = place->second;
  room.id = place->first;
  room.server = ticket.server;
  // The callback keeps a reference to the room, so the room has to stay at its address. It looks
  // the user up in clients, where identify() puts a client before introduce() brings it into the
  // group.
  if (is_new && !state.is_plain)
    room.group.emplace(ticket.group, state.counts, [&state, &room](UserId user, Signal signal) {
      tell(state, *room.clients.at(user), std::move(signal));
    });
  return room;
}

Client* find_client(State& state, const Ticket& ticket) {
  const auto room = state.rooms.find({ticket.server, ticket.group});
  // Tested before the lookup by brackets, which would insert an empty entry.
  if (room == state.rooms.end() || !room->second.clients.contains(ticket.user)) return nullptr;
  return room->second.clients[ticket.user].get();
}

const Ticket* find_ticket(const State& state, const Value& fields) {
  const auto found = state.tickets.find(std::string(fields["token"].text()));
  if (found == state.tickets.end()) return nullptr;
  const Ticket& ticket = found->second;
  const bool fits =
      fields["server_id"].text() == std::to_string(ticket.server) && fields["session_id"].text() == ticket.session_id;
  return fits ? &ticket : nullptr;
}

Verdict acknowledge(Client& client, const Value& fields) {
  const auto last = fields["seq_ack"].as<int64_t>();
  if (!last || *last < -1 || *last > int64_t(client.signals_sent)) return wrong("acknowledged what was never sent");
  auto& kept = client.unacknowledged;
  const auto found = std::ranges::find_if(kept, [&](const Client::Kept& signal) { return signal.sequence == *last; });
  // An acknowledgement covers everything up to its number: with 4, 5 and 6 kept, 5 leaves only 6.
  // A number that is no longer kept, or -1, changes nothing.
  if (found != kept.end()) kept.erase(kept.begin(), found + 1);
  return {};
}

// The first message of a socket gives its client. Null: turned away, through no fault of its own.
using Greeting = Result<std::shared_ptr<Client>, Complaint>;

Greeting identify(State& state, const Socket& socket, const Value& fields) {
  const Ticket* ticket = find_ticket(state, fields);
  if (!ticket || fields["user_id"].text() != std::to_string(ticket->user))
    return wrong("identified without a ticket", AUTHENTICATION_FAILED);
  if (fields["max_dave_protocol_version"].integer().value_or(0) < 1)
    return wrong("knows no end-to-end encryption", END_TO_END_REQUIRED);
  if (ticket->is_dismissed) {
    socket->close(DISCONNECTED);
    return nullptr;
  }
  // Has to come before open_room(): removing the last client erases the room, and a reference
  // taken earlier would dangle.
  if (Client* earlier = find_client(state, *ticket)) remove(state, *earlier, DISCONNECTED);

  const auto client = std::make_shared<Client>();
  client->room = &open_room(state, *ticket);
  client->room->clients[ticket->user] = client;
  client->user = ticket->user;
  client->token = fields["token"].text();
  client->socket = socket;
  for (uint32_t* ssrc : {&client->audio_ssrc, &client->video_ssrc, &client->rtx_ssrc}) *ssrc = ++state.last_ssrc;
  state.apply_weather(*client);
  ++state.counts.identified;
  const Value stream = object({{"type", "video"},
                               {"rid", "100"},
                               {"quality", 100},
                               {"active", false},
                               {"ssrc", client->video_ssrc},
                               {"rtx_ssrc", client->rtx_ssrc}});
  // The others hear nothing of the client yet; that waits for introduce(), after the protocol is
  // selected.
  tell(state, *client, Signal::Ready,
       object({{"ssrc", client->audio_ssrc},
               {"ip", to_string(net::LOOPBACK)},
               {"port", state.udp.port()},
               {"modes", json::list({"aead_aes256_gcm_rtpsize", transport::MODE})},
               {"streams", json::list({stream})}}));
  return client;
}

Greeting resume(State& state, const Socket& socket, const Value& fields) {
  const Ticket* ticket = find_ticket(state, fields);
  if (!ticket) return wrong("resumed without a ticket", SESSION_INVALID);
  Client* client = find_client(state, *ticket);
  // The client may have been removed since, or replaced by one that identified with another token.
  // Neither counts as a complaint.
  if (!client || client->token != fields["token"].text()) {
    socket->close(SESSION_INVALID);
    return nullptr;
  }
  // Comes before the resending, so that what the client already has is dropped from the list.
  if (const Verdict verdict = acknowledge(*client, fields); !verdict) return std::unexpected(verdict.error());
  cut(state, *client, {});  // the old one may not have noticed yet
  client->socket = socket;
  ++state.counts.resumed;
  // Uses write() and not tell(), which would number the signals anew and keep them twice.
  for (const Client::Kept& missed : client->unacknowledged) write(state, *client, missed.message);
  write(state, *client, {unnumbered(Signal::Resumed, {})});
  return client->shared_from_this();
}

Greeting greet(State& state, const Socket& socket, const net::SocketMessage& message) {
  // Binary or unreadable input becomes a null value, which has no op and so falls through to the
  // refusal.
  const Value envelope = message.binary ? Value() : json::parse(message.bytes).value_or(Value());
  if (envelope["op"].integer() == Signal::Identify) return identify(state, socket, envelope["d"]);
  if (envelope["op"].integer() == Signal::Resume) return resume(state, socket, envelope["d"]);
  return wrong("spoke before it identified", NOT_AUTHENTICATED);
}

void introduce(State& state, Client& client) {
  const std::vector<Client*> others = client.room->others(client);
  Value users;
  for (const Client* other : others) users.push(std::to_string(other->user));
  if (!others.empty()) tell(state, client, Signal::ClientsConnect, object({{"user_ids", users}}));
  for (const Client* other : others) {
    if (!other->last_speaking.is_null()) tell(state, client, Signal::Speaking, other->last_speaking);
    if (!other->last_video.is_null()) tell(state, client, Signal::Video, other->last_video);
  }
  tell_others(state, client, Signal::ClientsConnect, object({{"user_ids", json::list({std::to_string(client.user)})}}));
  // The group comes last, so that what it tells the members follows the introductions.
  if (client.room->group) client.room->group->enter(client.user);
}

bool offers(const Value& codecs, std::string_view name, uint8_t type) {
  return std::ranges::any_of(codecs.items(), [&](const Value& codec) {
    return codec["name"].text() == name && codec["payload_type"].integer() == type;
  });
}

Verdict select_protocol(State& state, Client& client, const Value& fields) {
  const Value& way = fields["data"];
  if (client.cipher) return wrong("selected a protocol twice");
  if (fields["protocol"].text() != "udp") return wrong("selected an unknown protocol", UNKNOWN_PROTOCOL);
  if (way["mode"].text() != transport::MODE) return wrong("selected an unknown mode", UNKNOWN_MODE);
  // Compares with what discover() stored, so discovery over UDP must have succeeded before this.
  if (!client.address || way["address"].text() != to_string(client.address->ip) ||
      way["port"].integer() != client.address->port)
    return wrong("named an address that it has not discovered");
  if (!offers(fields["codecs"], "opus", RTP_OPUS) || !offers(fields["codecs"], "H264", RTP_H264))
    return wrong("offered neither our sound nor our video");

  transport::Key key;
  std::random_device random;
  for (uint8_t& byte : key) byte = uint8_t(random());
  // From here on the cipher marks a client that takes part: take_binary() and take_sealed() demand
  // it, take_text() does so for all but heartbeats and this selection, and remove() announces a
  // departure only if it is there.
  client.cipher.emplace(key, FIRST_COUNTER);
  tell(state, client, Signal::SessionDescription,
       object({{"mode", transport::MODE},
               {"secret_key", std::vector<int>(key.begin(), key.end())},
               {"audio_codec", "opus"},
               {"video_codec", "H264"},
               {"dave_protocol_version", client.room->group ? 1 : 0}}));
  introduce(state, client);
  report_every_second(state, client);
  state.at(now() + state.patience, client, [&state](Client& late) {
    // Speaking flags of zero are enough here, unlike in expect_speaking(), because last_speaking
    // is set by any valid op 5.
    const bool has_announced = !late.last_speaking.is_null() && !late.last_video.is_null();
    if (!has_announced && late.cuts == 0) complain(state, late, {.text = "takes media without ops 5 and 12"});
  });
  return {};
}

Verdict heartbeat(State& state, Client& client, const Value& fields) {
  if (!fields["t"].integer()) return wrong("sent a heartbeat without a nonce");
  ++state.counts.heartbeats;
  // The step remembers the count of its own heartbeat. If the count is still 3 when 40 s have
  // passed since the third, no other has come and the client is removed.
  state.at(now() + LONGEST_SILENCE, client, [&state, heartbeats = ++client.heartbeats](Client& silent) {
    if (silent.heartbeats == heartbeats) remove(state, silent, SESSION_TIMED_OUT);
  });
  write(state, client, {unnumbered(Signal::HeartbeatAck, object({{"t", fields["t"]}}))});
  return acknowledge(client, fields);
}

Verdict speaking(State& state, Client& client, const Value& fields) {
  const auto flags = fields["speaking"].integer();
  if (!flags || fields["ssrc"].integer() != client.audio_ssrc)
    return wrong("spoke on another's SSRC, or without flags");
  client.has_said_speaking |= *flags != 0;
  // Built from the server's own values and kept for those who join later, whom introduce() tells.
  client.last_speaking =
      object({{"user_id", std::to_string(client.user)}, {"ssrc", client.audio_ssrc}, {"speaking", *flags}});
  tell_others(state, client, Signal::Speaking, client.last_speaking);
  return {};
}

Verdict video(State& state, Client& client, const Value& fields) {
  const auto streams = fields["streams"].items();
  // No streams means that video is off, and then both SSRCs must be given as 0.
  const bool is_on = !streams.empty();
  const auto is_own = [&](const Value& stream) {
    return stream["ssrc"].integer() == client.video_ssrc && stream["rtx_ssrc"].integer() == client.rtx_ssrc;
  };
  if (fields["audio_ssrc"].integer() != client.audio_ssrc || !std::ranges::all_of(streams, is_own) ||
      fields["video_ssrc"].integer() != (is_on ? client.video_ssrc : 0) ||
      fields["rtx_ssrc"].integer() != (is_on ? client.rtx_ssrc : 0))
    return wrong("announced video on wrong SSRCs");
  client.last_video = fields;
  client.last_video.set("user_id", std::to_string(client.user));
  tell_others(state, client, Signal::Video, client.last_video);
  return {};
}

Verdict verdict_of(const Result<void>& taken) {
  return taken ? Verdict() : wrong(taken.error().text);
}

Verdict take_text(State& state, Client& client, std::string_view text) {
  const Value envelope = json::parse(text).value_or(Value());
  const Value& fields = envelope["d"];
  const auto op = envelope["op"].integer();
  if (!op) return wrong("sent text without an op");
  if (op == Signal::Identify || op == Signal::Resume) return wrong("identified twice", ALREADY_AUTHENTICATED);
  if (op == Signal::Heartbeat) return heartbeat(state, client, fields);
  if (op == Signal::SelectProtocol) return select_protocol(state, client, fields);
  // Heartbeats and the protocol selection are handled above this, as a client has no key until it
  // has selected.
  if (!client.cipher) return wrong(fmt::format("sent op {} before it had a key", *op));
  if (op == Signal::Speaking) return speaking(state, client, fields);
  if (op == Signal::Video) return video(state, client, fields);
  if (op == Signal::MediaSinkWants) {
    ++state.counts.sink_wants;
    return fields["any"].integer() ? Verdict() : wrong("wants video of no quality");
  }

  auto& group = client.room->group;
  if (!group || (op != Signal::TransitionReady && op != Signal::InvalidCommit))
    return wrong(fmt::format("sent op {}", *op), UNKNOWN_OPCODE);
  const auto transition = fields["transition_id"].as<uint16_t>();
  if (!transition) return wrong("named no transition");
  if (op == Signal::TransitionReady) return verdict_of(group->take_ready(client.user, *transition, now()));
  group->take_refusal(client.user, now());
  return {};
}

Verdict take_binary(Client& client, std::string_view bytes) {
  auto& group = client.room->group;
  if (!client.cipher || !group) return wrong("sent a binary message outside a group", UNKNOWN_OPCODE);
  // One byte of op and then the payload; unlike the server's binary signals, these carry no
  // sequence.
  if (bytes.starts_with(char(Signal::KeyPackage)))
    return verdict_of(group->take_key_package(client.user, bytes.substr(1), now()));
  if (bytes.starts_with(char(Signal::CommitWelcome)))
    return verdict_of(group->take_commit(client.user, bytes.substr(1), now()));
  return wrong("sent an unknown binary message", UNKNOWN_OPCODE);
}

void take_message(State& state, Client& client, const net::SocketMessage& message) {
  const Verdict verdict = message.binary ? take_binary(client, message.bytes) : take_text(state, client, message.bytes);
  // Returns early because complain() clears client.room and may erase the room itself.
  if (!verdict) return complain(state, client, verdict.error());
  watch_group(state, *client.room);
}

net::Task<> listen(State& state, Socket socket, bool is_right_version) {
  socket->send(unnumbered(Signal::Hello, object({{"v", 8}, {"heartbeat_interval", state.heartbeat_interval.count()}})));
  auto message = co_await socket->receive();
  if (!message) co_return;
  // Hello goes out to any version; a wrong one is refused only at its first message.
  const Greeting greeting = is_right_version ? greet(state, socket, *message) : wrong("asked for another version");
  if (!greeting) {
    state.complaints.push_back("a stranger " + greeting.error().text);
    socket->close(greeting.error().code);
  }
  // A socket that is no longer its client's is read on until it has closed.
  const std::shared_ptr<Client> client = greeting.value_or(nullptr);
  // The socket is compared anew for each message, since handling one may remove the client, and a
  // resume may move it to another socket.
  while ((message = co_await socket->receive()))
    if (client && client->socket == socket) take_message(state, *client, *message);
  if (!client || client->socket != socket) co_return;
  // A close with a code is a farewell and removes the client at once. Without a code the
  // connection broke, so cut() leaves time to resume.
  if (message.error().code)
    remove(state, *client, {});
  else
    cut(state, *client, {});
}

void hang_up(State& state, Client& client, std::optional<uint16_t> code) {
  // A close waits its turn behind held signals, while a cut takes effect at once.
  if (code)
    on_socket(state, client, [code](const auto& socket) { socket.close(*code); });
  else if (client.socket)
    client.socket->cut();
  // Makes listen() stop handling messages from this socket and skip its own cut or removal at the
  // end.
  client.socket = nullptr;
}

}

// The coroutine owns a share of the state for as long as listen() runs, as everything below it
// takes plain references.
net::Task<> talk(std::shared_ptr<State> state, net::Connection connection) {
  std::string received;
  std::optional<net::Head> head;
  while (!(head = net::take_head(received)))
    if (!co_await connection.read(received)) co_return;
  const auto socket = std::make_shared<net::WebSocket>(accept_websocket(connection, head->headers, received));
  co_await listen(*state, socket, head->first_line.contains("?v=8"));
}

void cut(State& state, Client& client, std::optional<uint16_t> code) {
  hang_up(state, client, code);
  // Only the latest cut may remove the client. Say it is cut at 0 s, resumes at 3 s, which cuts
  // again, and is cut at 8 s. The counts are 1, 2 and 3, so the steps at 10 and 13 s find 3 and do
  // nothing, and the one at 18 s removes it.
  state.at(now() + TIME_TO_RESUME, client, [&state, cuts = ++client.cuts](Client& late) {
    if (!late.socket && late.cuts == cuts) remove(state, late, {});
  });
}

void remove(State& state, Client& client, std::optional<uint16_t> code) {
  // Keeps the client alive past its erasure from clients, which may drop the last other owner.
  const auto held = client.shared_from_this();
  Room& room = *client.room;
  if (code) hang_up(state, client, code);
  client.socket = nullptr;
  std::erase_if(state.addresses, [&](const auto& entry) { return entry.second == &client; });
  ++state.counts.left;
  // Without a cipher it was never introduced, so there is nobody to tell.
  if (client.cipher) {
    tell_others(state, client, Signal::ClientDisconnect, object({{"user_id", std::to_string(client.user)}}));
    // The user is still in clients here, where the group's callback looks users up.
    if (room.group) room.group->leave(client.user, now());
    watch_group(state, room);
  }
  client.room = nullptr;
  room.clients.erase(client.user);
  // The id lives in the room that is being erased, so erase() gets a copy.
  if (room.clients.empty()) state.rooms.erase(RoomId(room.id));
}

void complain(State& state, Client& client, const Complaint& complaint) {
  state.complaints.push_back(fmt::format("user {} on server {}: {}", client.user, client.room->server, complaint.text));
  remove(state, client, complaint.code);
}

}
