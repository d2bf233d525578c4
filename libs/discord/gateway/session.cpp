#include "discord/gateway/session.h"

#include <algorithm>
#include <array>
#include <deque>
#include <random>

#include <fmt/format.h>

#include "base/json/reader.h"
#include "base/log.h"
#include "discord/api/fingerprint.h"
#include "discord/api/server.h"
#include "discord/gateway/address.h"
#include "discord/gateway/protocol.h"
#include "net/websocket.h"

namespace discord::gateway {

using std::chrono::milliseconds, std::chrono::steady_clock, std::chrono::system_clock;
using namespace std::chrono_literals;

namespace {

constexpr const char* LOG = "discord::gateway";

double random_part() {
  thread_local std::minstd_rand numbers{std::random_device()()};
  return std::uniform_real_distribution<double>()(numbers);
}

// Wakes one waiting task once, however often it is rung before.
class Bell {
 public:
  void ring() {
    if (!std::exchange(rung_, true)) rings_.push(true);
  }
  net::Task<> wait() {
    co_await rings_.pop();
    rung_ = false;
  }

 private:
  net::Queue<bool> rings_;
  bool rung_ = false;
};

struct Command {
  json::Value payload;
  uint64_t heartbeat = 0;  // its answer says that the service has the command
};

struct Outgoing {
  std::deque<Command> waiting;
  Bell bell;
};

// Somebody who waits until everything that the service has sent so far has arrived.
struct Waiting {
  std::function<void()> tell;
  uint64_t heartbeat = 0;  // its answer says so; 0: none was sent since
};

std::string payload(int op, json::Value d) {
  return to_text(json::object({{"op", op}, {"d", std::move(d)}}));
}

}

struct SessionState {
  std::shared_ptr<Addresses> addresses;
  std::string token;
  json::Value presence;
  std::array<Outgoing, LINES> lines;
  std::deque<Command> unheard;  // questions that were sent, but may be lost with the connection
  bool presence_is_new = false, has_ended = false;
  int refused_presences = 0;                   // since the service last accepted one
  std::optional<json::Value> unreadable_with;  // the custom status with which the service can't read the activities
  Bell presence_bell, check_bell, waiting_bell;
  std::vector<Waiting> waiting;
  net::Queue<bool> ended;
  std::shared_ptr<void> until_heard;     // see Session::end
  std::optional<net::WebSocket> socket;  // while there is one
  bool is_pausing = false;               // before the next connection, until the check bell rings
  bool is_check_wanted = false;          // by a waiting user

  // What a connection needs to go on where the last one was cut.
  std::string session_id;
  std::optional<uint64_t> sequence;
};

namespace {

using State = std::shared_ptr<SessionState>;

void put_in_line(SessionState& state, Command command) {
  constexpr size_t MOST_WAITING = 200;
  auto& [waiting, bell] = state.lines[size_t(line_of(command.payload))];
  bell.ring();
  if (!waiting.empty() && join(waiting.back().payload, command.payload)) return;
  if (waiting.size() == MOST_WAITING) waiting.pop_front();
  waiting.push_back(std::move(command));
}

struct Ending {
  After next = After::Resume;
  std::string reason;
  std::optional<uint16_t> code;
  std::optional<milliseconds> pause;  // none: the usual one
  bool is_quiet = false;              // nothing was lost: the service asked for a new connection
};

// One connection, from its first word to its last. Its tasks share ownership, since some may still be ending after it.
class Link : public std::enable_shared_from_this<Link> {
 public:
  Link(State state, const Start& start, net::WebSocket socket)
      : state_(std::move(state)), start_(start), socket_(std::move(socket)) {
    state_->socket = socket_;
  }

  net::Task<Ending> talk();
  void stop();
  bool was_connected() const { return is_connected_; }
  bool is_presence_unheard() const { return presence_beat_ > beats_heard_; }

 private:
  using Self = std::shared_ptr<Link>;
  static net::Task<std::optional<std::string>> next_payload(Self);  // none: ending_ says why
  static net::Task<> keep_beating(Self, milliseconds interval);
  static net::Task<> send_commands(Self, Line);
  static net::Task<> send_presence(Self);
  static net::Task<> answer_checks(Self);
  static net::Task<> serve_waiting(Self);

  std::optional<Ending> take(const Envelope&, std::string& payload);
  void greet();
  bool dispatch(const Envelope&, std::string& payload);  // false: it can't be read
  bool take_ready(std::string_view ready);
  void begin_sending();
  bool beat();  // false: there were too many
  void heartbeat_was_heard();
  Ending give_up(std::string reason);

  State state_;
  Start start_;
  net::WebSocket socket_;
  ZlibStream stream_;
  CommandWindow window_;
  Ending ending_;
  std::string trouble_;    // why we close it ourselves
  bool was_heard_ = true;  // since the last heartbeat
  uint64_t beats_ = 0, beats_heard_ = 0;
  uint64_t presence_beat_ = 0;      // its answer says that the service has taken the last presence
  bool has_told_presence_ = false;  // after the greeting, whose presence the service may take unread
  bool is_connected_ = false, tells_again_ = true;
  net::Job heartbeat_, presence_, checks_, waiting_;
  std::array<net::Job, LINES> lines_;
};

void Link::stop() {
  heartbeat_ = {};
  presence_ = {};
  checks_ = {};
  waiting_ = {};
  lines_ = {};
  state_->socket.reset();
}

constexpr uint16_t WILL_RESUME = 4000;  // any code but 1000 and 1001 keeps the session for us

Ending Link::give_up(std::string reason) {
  log::warn(LOG, "gateway: closing: {}", reason);
  socket_.close(WILL_RESUME);
  return {.reason = std::move(reason)};
}

net::Task<std::optional<std::string>> Link::next_payload(Self link) {
  while (true) {
    auto message = co_await link->socket_.receive();
    if (!message) {
      const bool by_us = !link->trouble_.empty();
      const auto code = by_us ? std::nullopt : message.error().code;
      link->ending_ = {
          .next = after_close(code), .reason = by_us ? link->trouble_ : std::move(message.error().text), .code = code};
      co_return std::nullopt;
    }
    if (!message->binary) co_return std::move(message->bytes);
    auto payload = link->stream_.feed(message->bytes);
    if (!payload) {
      link->ending_ = link->give_up("Discord's answer can't be read: " + payload.error().text);
      co_return std::nullopt;
    }
    if (*payload) co_return std::move(**payload);
  }
}

net::Task<Ending> Link::talk() {
  const Self self = shared_from_this();
  const auto hello = co_await net::within(start_.time_to_greet, next_payload(self));
  if (!hello) co_return give_up("Discord accepts the connection but says nothing");
  auto payload = *hello;
  while (payload) {
    const auto envelope = read_envelope(*payload);
    if (!envelope) co_return give_up("Discord's answer can't be read: " + envelope.error().text);
    if (const auto ending = take(*envelope, *payload)) co_return *ending;
    payload = co_await next_payload(self);
  }
  co_return ending_;
}

std::optional<Ending> Link::take(const Envelope& envelope, std::string& payload) {
  switch (envelope.op) {
  case OP_HELLO: {
    const auto interval = json::Reader(envelope.d).get<int64_t>("heartbeat_interval");
    const bool is_sane = interval >= 1000 && interval <= 600'000;
    if (!is_connected_) greet();
    heartbeat_ = net::start(keep_beating(shared_from_this(), milliseconds(is_sane ? interval : 41'250)));
    return {};
  }
  case OP_HEARTBEAT:
    beat();
    return {};
  case OP_HEARTBEAT_HEARD:
    heartbeat_was_heard();
    return {};
  case OP_RECONNECT: {
    Ending ending = give_up("Discord asks for a new connection");
    ending.is_quiet = true;
    return ending;
  }
  case OP_INVALID_SESSION: {
    Ending ending = give_up("Discord doesn't know the session any more");
    if (envelope.d != "true") ending.next = After::Identify;
    ending.pause = milliseconds(int64_t(1000 + 4000 * random_part()));
    return ending;
  }
  case OP_DISPATCH:
    if (!dispatch(envelope, payload)) return give_up("Discord's answer can't be read");
    return {};
  default:
    return {};
  }
}

void Link::greet() {
  const bool resumes = !state_->session_id.empty();
  window_.wait_before(Line::Actions, steady_clock::now());
  if (resumes) {
    socket_.send(payload(
        OP_RESUME,
        json::object({{"token", state_->token}, {"session_id", state_->session_id}, {"seq", state_->sequence}})));
    return;
  }
  for (Outgoing& line : state_->lines) line.waiting.clear();  // after READY, the interface asks for everything again
  state_->unheard.clear();
  state_->sequence.reset();
  presence_beat_ = beats_ + 1;
  socket_.send(payload(OP_IDENTIFY, identify(state_->token, fingerprint::properties(), state_->presence)));
}

// Returns a part of the payload. A large part isn't copied: the payload is cut down to it.
std::string taken_out(std::string& payload, std::string_view part) {
  constexpr size_t SMALL = 4096;
  if (part.size() < SMALL) return std::string(part);
  const size_t place = size_t(part.data() - payload.data());
  payload.resize(place + part.size());
  payload.erase(0, place);
  return std::move(payload);
}

bool Link::dispatch(const Envelope& envelope, std::string& payload) {
  const bool connects = envelope.t == "READY" || envelope.t == "RESUMED";
  // A resumed session may begin with dispatches that arrived on the last connection, even an old RESUMED.
  const bool was_told = tells_again_ && envelope.s && envelope.s <= state_->sequence;
  if (envelope.s >= state_->sequence) tells_again_ = false;
  if (was_told && !connects) return true;
  if (envelope.t == "READY" && !take_ready(envelope.d)) return false;
  state_->sequence = std::max(state_->sequence, envelope.s);
  if (connects) {
    log::info(LOG, "gateway: {}", envelope.t == "READY" ? "ready" : "resumed");
    begin_sending();
    start_.report(Connected{});
  }
  if (envelope.t == "RESUMED") return true;
  std::string name(envelope.t);
  start_.report(Dispatch{std::move(name), taken_out(payload, envelope.d)});
  return true;
}

bool Link::take_ready(std::string_view ready) {
  std::string session_id, resume_address, token, settings;
  bool has_user = false;  // without the user, the interface could do next to nothing
  json::Reader reader(ready);
  for (json::Members member(reader); member.next();) {
    if (member.key == "user") has_user = reader.next() == json::Kind::Object;
    if (reader.next() != json::Kind::Text) continue;
    if (member.key == "session_id") read(reader, session_id);
    if (member.key == "resume_gateway_url") read(reader, resume_address);
    if (member.key == "auth_token") read(reader, token);
    if (member.key == "user_settings_proto") read(reader, settings);
  }
  if (!reader.finish() || !has_user) return false;
  state_->session_id = std::move(session_id);
  take_resume_address(*state_->addresses, resume_address);
  if (!token.empty()) {
    state_->token = token;
    start_.report(TokenReplaced{std::move(token)});
  }
  if (start_.on_ready) start_.on_ready(std::move(settings));
  return true;
}

void Link::begin_sending() {
  is_connected_ = true;
  std::deque<Command> all = std::exchange(state_->unheard, {});
  for (Outgoing& line : state_->lines) std::ranges::move(std::exchange(line.waiting, {}), std::back_inserter(all));
  for (Command& command : all) put_in_line(*state_, std::move(command));
  for (size_t line = 0; line < LINES; ++line) lines_[line] = net::start(send_commands(shared_from_this(), Line(line)));
  presence_ = net::start(send_presence(shared_from_this()));
  checks_ = net::start(answer_checks(shared_from_this()));
  waiting_ = net::start(serve_waiting(shared_from_this()));
}

bool Link::beat() {
  if (window_.wait_before_heartbeat(steady_clock::now()) > 0ms) return false;
  socket_.send(to_text(json::object({{"op", int(OP_HEARTBEAT)}, {"d", state_->sequence}})));
  ++beats_;
  for (Waiting& one : state_->waiting)
    if (!one.heartbeat) one.heartbeat = beats_;
  return true;
}

// The service answers heartbeats in order, after everything that it sent before.
void Link::heartbeat_was_heard() {
  was_heard_ = true;
  ++beats_heard_;
  if (has_told_presence_ && presence_beat_ == beats_heard_) state_->refused_presences = 0;
  if (!is_connected_) return;  // what was missed is still to come
  std::erase_if(state_->unheard, [&](const Command& command) { return command.heartbeat <= beats_heard_; });
  std::erase_if(state_->waiting, [&](const Waiting& one) {
    const bool has_caught_up = one.heartbeat && one.heartbeat <= beats_heard_;
    if (has_caught_up) one.tell();
    return has_caught_up;
  });
}

net::Task<> Link::keep_beating(Self link, milliseconds interval) {
  constexpr milliseconds LONGEST_NAP = 10s;  // the clock for sleeping stops while the machine is suspended
  constexpr uint64_t SIGN_OF_LIFE = 1024;    // bytes; answers to heartbeats alone are less
  std::string& trouble = link->trouble_;
  link->was_heard_ = true;
  uint64_t received = 0;
  milliseconds left(int64_t(double(interval.count()) * random_part()));
  while (true) {
    while (left > 0ms && trouble.empty()) {
      const milliseconds nap = std::min(left, LONGEST_NAP);
      const auto before = system_clock::now();
      co_await net::sleep(nap);
      left -= nap;
      if (system_clock::now() - before > nap + interval) trouble = "the machine was asleep";
    }
    // On a slow line, the answer to a heartbeat may be stuck behind a large payload for minutes.
    const uint64_t before = std::exchange(received, link->socket_.bytes_received());
    const bool is_loading = received - before > SIGN_OF_LIFE;
    if (trouble.empty() && !link->was_heard_ && !is_loading) trouble = "Discord doesn't answer any more";
    if (!trouble.empty()) break;
    link->was_heard_ = false;
    link->beat();
    left = interval;
  }
  link->socket_.close(WILL_RESUME);
}

net::Task<> Link::send_commands(Self link, Line line) {
  SessionState& state = *link->state_;
  Outgoing& out = state.lines[size_t(line)];
  while (true) {
    while (!out.waiting.empty()) {
      const milliseconds wait = link->window_.wait_before(line, steady_clock::now());
      if (wait > 0ms) {
        co_await net::sleep(wait);
        continue;
      }
      Command& command = out.waiting.front();
      command.heartbeat = link->beats_ + 1;
      link->socket_.send(to_text(command.payload));
      // Resuming brings back what the service has sent, but not the commands that it never got. Questions may be
      // repeated. Calls and streams take care of themselves.
      if (line != Line::Actions) state.unheard.push_back(std::move(command));
      out.waiting.pop_front();
    }
    co_await out.bell.wait();
  }
}

net::Task<> Link::send_presence(Self link) {
  SessionState& state = *link->state_;
  while (true) {
    while (state.presence_is_new) {
      const milliseconds wait = link->window_.wait_before_presence(steady_clock::now());
      if (wait > 0ms) {
        co_await net::sleep(wait);
        continue;
      }
      state.presence_is_new = false;
      const json::Value& presence = state.presence;
      const size_t count = presence["activities"].items().size();
      log::info(LOG, "gateway: presence sent ({}, {} activit{}{})", presence["status"].text(), count,
                count == 1 ? "y" : "ies", presence["afk"].boolean() ? ", afk" : "");
      link->presence_beat_ = link->beats_ + 1;
      link->has_told_presence_ = true;
      link->socket_.send(payload(OP_PRESENCE, presence));
    }
    co_await state.presence_bell.wait();
  }
}

// Finds out whether the connection still works: after a network loss, TCP may stay silent for as long again as the
// network was away.
net::Task<> Link::answer_checks(Self link) {
  constexpr milliseconds NAP = 100ms;  // short, so that the next check doesn't wait after the answer is there
  while (true) {
    co_await link->state_->check_bell.wait();
    link->state_->is_check_wanted = false;
    const uint64_t before = link->socket_.bytes_received();
    if (!link->beat()) continue;
    for (milliseconds left = link->start_.time_to_answer; left > 0ms; left -= NAP) {
      co_await net::sleep(std::min(left, NAP));
      if (link->socket_.bytes_received() != before) break;
    }
    if (link->socket_.bytes_received() != before) continue;
    link->trouble_ = "Discord doesn't answer any more";
    link->socket_.cut();
  }
}

net::Task<> Link::serve_waiting(Self link) {
  SessionState& state = *link->state_;
  for (Waiting& one : state.waiting) one.heartbeat = 0;  // it was sent on an earlier connection
  while (true) {
    while (std::ranges::count(state.waiting, 0U, &Waiting::heartbeat)) {
      const milliseconds wait = link->window_.wait_before_question(steady_clock::now());
      if (wait > 0ms)
        co_await net::sleep(wait);
      else
        link->beat();
    }
    co_await state.waiting_bell.wait();
  }
}

struct Course {
  Ending ending;
  bool was_connected = false;
  steady_clock::duration lasted{};  // since the socket was open
};

json::Value custom_status_in(const json::Value& presence) {
  constexpr uint64_t CUSTOM = 4;
  for (const json::Value& activity : presence["activities"].items())
    if (activity["type"].integer() == CUSTOM) return activity;
  return {};
}

// If the service can't read a presence, it would be sent again on the next connection, and end that one, too.
void take_refusal_of_presence(SessionState& state, const Start& start) {
  if (++state.refused_presences % 2) return;
  state.unreadable_with = custom_status_in(state.presence);
  state.presence_is_new = true;
  state.presence.set("activities", json::list());
  start.report(PresenceRefused{});
}

net::Task<Course> connect_once(State state, const Start& start) {
  constexpr uint16_t UNREADABLE = 4002;
  const bool resumes = !state->session_id.empty();
  const auto socket = co_await open_connection(state->addresses, resumes, start.time_to_connect);
  if (!socket) co_return Course{{.reason = socket.error().text}};
  const auto opened = steady_clock::now();
  const auto link = std::make_shared<Link>(state, start, *socket);
  const std::shared_ptr<void> stop(nullptr, [&](void*) { link->stop(); });  // also when the session ends here
  Ending ending = co_await link->talk();
  if (ending.code == UNREADABLE && link->is_presence_unheard()) take_refusal_of_presence(*state, start);
  co_return Course{std::move(ending), link->was_connected(), steady_clock::now() - opened};
}

net::Task<bool> next_check(State state) {
  co_await state->check_bell.wait();
  co_return true;
}

// Ends early when the network seems to be back. Even so, two connections start at least five seconds apart, unless
// somebody is waiting for this one.
net::Task<> wait_for_network(State state, steady_clock::time_point last_began, milliseconds pause) {
  constexpr milliseconds BETWEEN_CONNECTIONS = 5s;
  if (pause <= 0ms) co_return;
  const auto end = std::min(steady_clock::now() + pause, last_began + BETWEEN_CONNECTIONS);
  state->is_pausing = true;
  const auto is_back = co_await net::within(pause, next_check(state));
  state->is_pausing = false;
  if (std::exchange(state->is_check_wanted, false) || !is_back) co_return;
  co_await net::sleep(ceil<milliseconds>(end - steady_clock::now()));
}

net::Task<> keep_connected(State state, Start start) {
  constexpr uint16_t TOO_FAST = 4008;
  constexpr auto LONG_ENOUGH = 10s;     // for a network that works
  constexpr uint32_t SHORT_PAUSES = 3;  // 0, 1, 2 and 4 seconds
  uint32_t attempt = 0;
  while (true) {
    start.report(Connecting{});
    const auto began = steady_clock::now();
    const auto [ending, was_connected, lasted] = co_await connect_once(state, start);
    log::info(LOG, "gateway: connection ended: {}", ending.reason);
    if (state->has_ended) co_return;
    if (ending.next == After::Reject) co_return start.report(Rejected{});
    if (ending.next == After::Stop)
      co_return start.report(Fatal{fmt::format("Discord closed the connection ({})", ending.code.value_or(0))});
    if (ending.next == After::Identify) state->session_id.clear();
    if (!ending.is_quiet) start.report(Disconnected{ending.reason});

    if (lasted > LONG_ENOUGH)
      attempt = 0;
    else if (was_connected)
      attempt = std::min(attempt, SHORT_PAUSES);  // the network is there, though it may be cut again at once
    const milliseconds usual_pause = reconnect_pause(attempt++, random_part());
    if (ending.code == TOO_FAST)
      co_await net::sleep(std::max(usual_pause, milliseconds(5s)));
    else if (ending.pause)
      co_await net::sleep(*ending.pause);
    else
      co_await wait_for_network(state, began, usual_pause);
  }
}

net::Task<> run_session(State state, Start start) {
  if (state->has_ended) co_return;
  state->addresses = std::make_shared<Addresses>(server::base_url());
  state->token = std::move(start.token);
  state->presence = std::move(start.presence);
  // After the end nothing is reported, even if a report was on its way.
  start.report = [state, report = std::move(start.report)](Report said) {
    if (!state->has_ended) report(std::move(said));
  };
  constexpr auto work = [](State state, Start start) -> net::Task<> {
    co_await keep_connected(state, std::move(start));
    state->ended.push(true);
  };
  const net::Job job = net::start(work(state, std::move(start)));
  co_await state->ended.pop();
  state->has_ended = true;
  state->until_heard.reset();
}

}

Session::Session() : state_(std::make_shared<SessionState>()) {}

void Session::send(json::Value command) {
  constexpr size_t LONGEST = 15 * 1024;
  if (state_->has_ended) return;
  const int op = int(command["op"].integer().value_or(0));
  const size_t length = to_text(command).size();
  if (length > LONGEST) {
    log::warn(LOG, "gateway: op {} dropped: {} bytes are too many", op, length);
    return;
  }
  put_in_line(*state_, {std::move(command)});
}

void Session::set_presence(json::Value payload) {
  if (state_->unreadable_with == custom_status_in(payload))
    payload.set("activities", json::list());
  else
    state_->unreadable_with.reset();
  state_->presence = std::move(payload);
  state_->presence_is_new = true;
  state_->presence_bell.ring();
}

void Session::set_token(std::string token) {
  state_->token = std::move(token);
}

void Session::check() {
  state_->is_check_wanted = true;
  state_->check_bell.ring();
}

void Session::try_now() {
  if (state_->is_pausing) state_->check_bell.ring();
}

void Session::when_caught_up(std::function<void()> tell) {
  state_->waiting.push_back({std::move(tell)});
  state_->waiting_bell.ring();
}

void Session::end(std::shared_ptr<void> until_heard) {
  constexpr uint16_t GOODBYE = 1000;
  if (std::exchange(state_->has_ended, true)) return;
  if (!state_->socket) return state_->ended.push(true);
  state_->until_heard = std::move(until_heard);
  state_->socket->close(GOODBYE);  // the connection ends with the answer
}

net::Task<> run(Session session, Start start) {
  return run_session(session.state_, std::move(start));
}

}
