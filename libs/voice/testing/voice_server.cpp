/*
 * Runs a voice server on a thread of its own and carries the calls of other threads over to it.
 * The methods of VoiceServer hand a lambda to ServerThread::ask, which queues it and waits; work
 * runs these beside three tasks that keep the agenda, read datagrams and accept sockets. They
 * share one State without locks, since it is touched on that thread alone. Timed work goes through
 * State::at into the agenda.
 */
#include "voice/testing/voice_server.h"

#include <future>
#include <random>
#include <thread>

#include <fmt/format.h>

#include "net/runtime.h"
#include "voice/testing/voice_server/state.h"

namespace voice::testing {

using server::Client;
using server::State;

std::vector<Client*> server::Room::others(const Client& one) const {
  std::vector<Client*> found;
  for (const auto& [user, client] : clients)
    if (client.get() != &one && client->cipher) found.push_back(client.get());
  return found;
}

void State::at(Time due, std::function<void()> action) {
  agenda.emplace(due, std::move(action));
  // Set for the earliest entry, which needn't be the new one.
  alarm.set(agenda.begin()->first);
}

void State::at(Time due, Client& client, std::function<void(Client&)> action) {
  // Held weakly, so a waiting action doesn't keep a client alive. One that has left its room by
  // then is passed over too.
  at(due, [weak = client.weak_from_this(), action = std::move(action)] {
    if (const auto held = weak.lock(); held && held->room) action(*held);
  });
}

// Chosen for each way alone: a user with weather of their own for Up still gets everybody's for
// Down. With a common seed of 5, users 1 and 2 roll with 6 and 7; own weather keeps its seed.
void State::apply_weather(Client& client) {
  for (const auto way : {VoiceServer::Up, VoiceServer::Down}) {
    // Each client has dice of its own, or all would lose the same packets of a sender.
    Weather common = knobs[VoiceServer::EVERYBODY].weather[way].value_or(Weather{});
    common.seed += client.user;
    client.routes[way].set_weather(knobs[client.user].weather[way].value_or(common));
  }
}

namespace {

net::Task<> keep_agenda(std::shared_ptr<State> held) {
  State& state = *held;
  while (true) {
    co_await state.alarm.wait();
    const Time now = Time::clock::now();
    // Taken out before it runs, so that an action may add to the agenda. What it adds for `now` or
    // earlier still runs in this turn.
    while (!state.agenda.empty() && state.agenda.begin()->first <= now)
      state.agenda.extract(state.agenda.begin()).mapped()();
    state.alarm.set(state.agenda.empty() ? Time::max() : state.agenda.begin()->first);
  }
}

net::Task<> take_datagrams(std::shared_ptr<State> held) {
  State& state = *held;
  constexpr int MOST_AT_ONCE = 64;  // then the sockets have their turn
  while (true) {
    co_await state.udp.readable();
    for (int taken = 0; taken < MOST_AT_ONCE; ++taken) {
      const auto datagram = state.udp.take();
      if (!datagram) break;
      take_datagram(state, *datagram);
    }
  }
}

net::Task<> accept_all(std::shared_ptr<State> state) {
  std::vector<net::Job> talks;
  while (true) talks.push_back(net::start(talk(state, co_await state->listener.accept())));
}

// Keeps the clients alive, since acting on one may end its room.
std::vector<std::shared_ptr<Client>> clients_of(const State& state, UserId user) {
  std::vector<std::shared_ptr<Client>> found;
  for (const auto& [id, room] : state.rooms)
    for (const auto& [id, client] : room.clients)
      if (id == user || user == VoiceServer::EVERYBODY) found.push_back(client);
  return found;
}

}

struct ServerThread {
  net::Task<> work() {
    const auto state = std::make_shared<State>();
    // Declared after the state, so the jobs are destroyed before this function lets go of it.
    const net::Job jobs[] = {net::start(keep_agenda(state)), net::start(take_datagrams(state)),
                             net::start(accept_all(state))};
    while (const auto action = co_await actions.pop()) action(*state);
  }

  // Runs it on the server's thread and waits for its answer.
  auto ask(auto what) {
    // std::function must be copyable and packaged_task isn't, hence the shared pointer. An
    // exception in `what` reaches the caller through the future.
    const auto task = std::make_shared<std::packaged_task<decltype(what(std::declval<State&>()))(State&)>>(what);
    auto answer = task->get_future();
    actions.push([task](State& state) { (*task)(state); });
    // As the caller waits here, its lambda may refer to its locals.
    return answer.get();
  }

  net::Queue<std::function<void(State&)>> actions;  // an empty one ends the server
  std::thread thread;
};

VoiceServer::VoiceServer() : thread_(std::make_unique<ServerThread>()) {
  // Started once ServerThread is whole, since the new thread uses its queue.
  thread_->thread = std::thread([server = thread_.get()] { net::run_loop(server->work()); });
}

VoiceServer::~VoiceServer() {
  thread_->actions.push({});
  // Must come before the members go: destroying a thread that hasn't been joined ends the process.
  thread_->thread.join();
}

std::string VoiceServer::address() const {
  return thread_->ask([](State& state) { return fmt::format("http://127.0.0.1:{}", state.listener.port()); });
}

Admission VoiceServer::admit(uint64_t server, uint64_t group, uint64_t user, std::string session_id) {
  std::random_device random;
  // Padded, so a token has 16 digits whatever is drawn: 0x2a becomes 0000002a.
  const std::string token = fmt::format("{:08x}{:08x}", random(), random());
  return thread_->ask([&](State& state) {
    state.tickets[token] = {.server = server, .group = group, .user = user, .session_id = std::move(session_id)};
    return Admission{token, fmt::format("ws://127.0.0.1:{}", state.listener.port())};
  });
}

void VoiceServer::dismiss(uint64_t server, uint64_t user) {
  thread_->ask([&](State& state) {
    // Tickets already dismissed stay so, and those that no client has used yet are marked as well.
    for (auto& [token, ticket] : state.tickets) ticket.is_dismissed |= ticket.server == server && ticket.user == user;
    for (const auto& client : clients_of(state, user))
      if (client->room->server == server) remove(state, *client, server::DISCONNECTED);
  });
}

void VoiceServer::set_weather(uint64_t user, Way way, const Weather& weather) {
  thread_->ask([&](State& state) {
    state.knobs[user].weather[way] = weather;
    for (const auto& client : clients_of(state, user)) state.apply_weather(*client);
  });
}

void VoiceServer::cut(uint64_t user, std::optional<uint16_t> code) {
  thread_->ask([&](State& state) {
    // Without a code or with 4015 the client is cut and may come back; with another, say 4014, it
    // is removed.
    const bool may_resume = !code || code == server::SERVER_CRASHED;
    for (const auto& client : clients_of(state, user))
      (may_resume ? server::cut : server::remove)(state, *client, code);
  });
}

void VoiceServer::spoil_next_commit(uint64_t user) {
  thread_->ask([&](State& state) { state.knobs[user].spoils_next_commit = true; });
}

void VoiceServer::delay_signals(uint64_t user, std::chrono::milliseconds delay) {
  thread_->ask([&](State& state) { state.knobs[user].signal_delay = delay; });
}

void VoiceServer::set_plain(bool is_plain) {
  thread_->ask([&](State& state) { state.is_plain = is_plain; });
}

void VoiceServer::set_heartbeat(std::chrono::milliseconds interval) {
  thread_->ask([&](State& state) { state.heartbeat_interval = interval; });
}

void VoiceServer::set_patience(std::chrono::milliseconds patience) {
  thread_->ask([&](State& state) { state.patience = patience; });
}

void VoiceServer::tap(std::function<void(const Tapped&)> listener) {
  // The listener runs on the server's thread, so it must not call a VoiceServer method: ask would
  // wait for its own thread for ever.
  thread_->ask([&](State& state) { state.tap = std::move(listener); });
}

ServerCounts VoiceServer::counts() const {
  return thread_->ask([](State& state) { return state.counts; });
}

std::vector<std::string> VoiceServer::complaints() const {
  return thread_->ask([](State& state) { return state.complaints; });
}

}
