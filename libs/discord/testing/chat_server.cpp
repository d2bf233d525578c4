/*
 * Runs the test server on a thread of its own and lets a test steer it. Most public methods queue
 * a function for that thread and wait until it has run, so the service and its world are used
 * there without locks. The same thread accepts connections and serves them in one loop. An empty
 * function in the queue ends the loop.
 */
#include "discord/testing/chat_server.h"

#include <future>
#include <thread>

#include <fmt/format.h>

#include "discord/testing/furniture.h"
#include "discord/testing/service.h"
#include "net/runtime.h"

namespace discord::testing {

struct ServerThread {
  explicit ServerThread(uint16_t wanted) : port(wanted) {}

  void listen() {
    const net::Listener listener(port);
    // The listener's own port is stored, so if 0 was wanted the address names the real port, and a
    // later listen() uses the same one again.
    port = listener.port();
    service.world.address = address();
    accepting = net::start(accept_all(listener));
  }
  void stop_listening() {
    // Accepting ends first, so that no connection can join the list once it is cleared.
    accepting = {};
    connections.clear();
    service.gateway.forget();
  }

  // The listener is taken by value, since this coroutine goes on after listen() and its local
  // variable are gone.
  net::Task<> accept_all(net::Listener listener) {
    while (true) connections.push_back(net::start(service.serve(co_await listener.accept())));
  }

  net::Task<> work() {
    while (const auto action = co_await actions.pop()) action();
    stop_listening();
  }

  // Runs it on the server's thread and waits for it.
  void ask(const std::function<void()>& what) {
    std::promise<void> done;
    // Capturing by reference works because ask() doesn't return before the function has run.
    // Calling ask() on the server's own thread would wait forever, as that thread is the one that
    // empties the queue.
    actions.push([&] {
      what();
      done.set_value();
    });
    done.get_future().wait();
  }

  std::string address() const { return fmt::format("http://127.0.0.1:{}", port); }

  Service service;
  uint16_t port;
  net::Job accepting;
  std::vector<net::Job> connections;
  net::Queue<std::function<void()>> actions;  // an empty one ends the server
  std::thread thread;
};

ChatServer::ChatServer(uint16_t port) : thread_(std::make_unique<ServerThread>(port)) {
  // The thread starts after ServerThread is complete, because it uses the queue at once.
  thread_->thread = std::thread([server = thread_.get()] { net::run_loop(server->work()); });
  // Waiting for listen() means that address() has its final port when the constructor returns.
  thread_->ask([this] { thread_->listen(); });
}

ChatServer::~ChatServer() {
  // The thread uses the ServerThread through a plain pointer, so it must end before the object
  // goes. Destroying a std::thread that wasn't joined would also end the program.
  thread_->actions.push({});
  thread_->thread.join();
}

std::string ChatServer::address() const {
  return thread_->address();
}

std::string ChatServer::add_user(std::string name, std::string password) {
  std::string token;
  thread_->ask([&] { token = add_resident(thread_->service.world, std::move(name), std::move(password)).token; });
  return token;
}

void ChatServer::with_world(const std::function<void(World&)>& action) {
  // The action runs on the server's thread, so it mustn't call methods of ChatServer that wait for
  // that thread.
  thread_->ask([&] {
    action(thread_->service.world);
    thread_->service.gateway.update_member_lists();
  });
}

void ChatServer::serve_calls(VoiceRooms rooms) {
  thread_->ask([&] { thread_->service.world.state<VoiceRooms>() = std::move(rooms); });
}

void ChatServer::set_sloppy(Sloppiness how) {
  thread_->ask([&] { thread_->service.set_sloppy(how); });
}

void ChatServer::fault(std::string path_prefix, Fault fault) {
  thread_->ask([&] { thread_->service.fault(std::move(path_prefix), std::move(fault)); });
}

void ChatServer::dispatch(std::string_view token, std::string_view name, json::Value data) {
  thread_->ask([&] {
    // An unknown token sends nothing.
    if (const Person* person = thread_->service.world.person_by_token(token))
      thread_->service.gateway.tell(person->id, name, data);
  });
}

void ChatServer::drop_gateways(std::optional<uint16_t> code) {
  thread_->ask([&] { thread_->service.gateway.drop(code); });
}

void ChatServer::restart(std::chrono::milliseconds down) {
  thread_->ask([this] { thread_->stop_listening(); });
  // The pause is on the caller's thread; the server's loop keeps running, but without a listener.
  std::this_thread::sleep_for(down);
  thread_->ask([this] { thread_->listen(); });
}

void ChatServer::set_heartbeat(std::chrono::milliseconds interval) {
  thread_->ask([&] { thread_->service.gateway.heartbeat_interval = interval; });
}

std::vector<Seen> ChatServer::seen(std::string_view path_prefix) const {
  std::vector<Seen> found;
  thread_->ask([&] { found = thread_->service.seen(path_prefix); });
  return found;
}

}
