#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include <pipewire/pipewire.h>

namespace capture::pipewire {

struct Node {
  std::string name, description;
  bool is_camera = false;
};

// A connection to PipeWire, with a thread for its callbacks. It is also a lock: hold it while you use the connection or
// anything made with it. Callbacks run with the lock held.
class Client {
 public:
  // Takes over the socket that a portal has provided. Without one, connects to the session's server. Null: there is no
  // answer.
  static std::unique_ptr<Client> connect(int socket = -1);
  ~Client();

  void lock() { pw_thread_loop_lock(loop_); }
  void unlock() { pw_thread_loop_unlock(loop_); }

  void wake() { pw_thread_loop_signal(loop_, false); }  // called by a callback: wait() checks again whether it is done
  bool wait(std::chrono::milliseconds patience, const std::function<bool()>& is_done);
  bool round_trip();  // waits until all requests have been answered

  pw_core* core() const { return core_; }
  pw_registry* registry() const { return registry_; }
  const std::map<uint32_t, Node>& nodes() const { return nodes_; }  // empty once the server is gone

 private:
  Client() = default;
  void listen();

  pw_thread_loop* loop_ = nullptr;
  pw_context* context_ = nullptr;
  pw_core* core_ = nullptr;
  pw_registry* registry_ = nullptr;
  spa_hook core_hook_{}, registry_hook_{};
  std::map<uint32_t, Node> nodes_;
  int answered_ = -1;
  bool is_broken_ = false;
};

}
