#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "discord/testing/world.h"
#include "net/websocket.h"

namespace discord::testing {

// The server's side of the gateway.
class Gateway {
 public:
  explicit Gateway(World&);
  net::Task<> talk(net::WebSocket, bool compressed);  // until the client goes
  void tell(Snowflake person, std::string_view name, const json::Value& data);
  void drop(std::optional<uint16_t> code);  // all connections; their sessions can be resumed
  void forget();                            // the sessions too

  std::chrono::milliseconds heartbeat_interval{41'250};

 private:
  struct Line;
  struct Session;

  std::shared_ptr<Session> identify(const json::Value& d, const std::shared_ptr<Line>&);
  std::shared_ptr<Session> resume(const json::Value& d, const std::shared_ptr<Line>&);
  void set_presence(Snowflake person, json::Value presence);
  void hear(const Session&, int op, const json::Value& d);

  World& world_;
  std::map<std::string, std::shared_ptr<Session>> sessions_;
};

}
