#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "discord/testing/sloppiness.h"
#include "discord/testing/world.h"
#include "net/websocket.h"

namespace discord::testing {

// The server's side of the gateway.
class Gateway {
 public:
  explicit Gateway(World&);
  net::Task<> talk(net::WebSocket, bool compressed, std::string host = {});  // until the client goes
  void tell(Snowflake person, std::string_view name, const json::Value& data);
  bool is_held() const { return holds_; }
  void hold(bool);                          // dispatches wait here, as on a slow line, until it ends
  void update_member_lists();               // sends the subscribed ones that have changed
  void drop(std::optional<uint16_t> code);  // all connections; their sessions can be resumed
  void forget();                            // the sessions too

  std::chrono::milliseconds heartbeat_interval{41'250};
  std::chrono::seconds between_member_requests{0};  // for each server; the real service wants 30
  size_t told_again = 0;                            // how many dispatches a client gets again when it resumes
  Sloppiness sloppiness;
  std::function<json::Value(const json::Value&)> mutate;  // changes dispatches, and answers to requests

  json::Value as_sent(const json::Value& payload) const;

 private:
  struct Line;
  struct Session;

  std::shared_ptr<Session> identify(const json::Value& d, const std::shared_ptr<Line>&);
  std::shared_ptr<Session> resume(const json::Value& d, const std::shared_ptr<Line>&);
  void end(const Session&);  // the person is offline, unless another client of theirs is there
  void set_presence(Snowflake person, json::Value presence);
  json::Value told_presence(Snowflake person) const;  // by any client; null: there is none
  void send(Session&, std::string_view name, const json::Value& data);
  void hear(Session&, int op, const json::Value& d);

  void deliver(Session&);

  World& world_;
  bool holds_ = false;
  std::map<std::string, std::shared_ptr<Session>> sessions_;
};

}
