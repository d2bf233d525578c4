#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "base/result.h"
#include "net/connection.h"
#include "net/headers.h"
#include "net/task.h"

namespace net {

constexpr size_t LONGEST_MESSAGE = size_t(64) << 20;

struct SocketMessage {
  std::string bytes;
  bool binary = false;
};

// "closed by the server (4004: Authentication failed)"
struct SocketClosed : base::Error {
  std::optional<uint16_t> code;  // none: the connection broke without a closing message
};

// Copies share the connection, which is cut when the last one is destroyed.
class WebSocket {
 public:
  // The next whole message. Its text isn't checked for valid UTF-8. One task at a time.
  Task<Result<SocketMessage, SocketClosed>> receive() const;
  void send(std::string bytes, bool binary = false) const;  // in order; never waits
  uint64_t bytes_received() const;                          // so far, of unfinished messages too
  void close(uint16_t code) const;                          // receive() ends soon with that code
  void cut() const;                                         // ends the connection without a closing message

 private:
  friend WebSocket make_websocket(Connection, std::string received, bool client, size_t longest_message);
  friend WebSocket accept_websocket(Connection, const Headers& request, std::string received);
  std::shared_ptr<struct SocketState> state_;
};

// "wss://…" or "ws://…". A message of more than `longest_message` bytes ends the connection.
Task<Result<WebSocket>> open_websocket(std::string url, Headers headers = {}, size_t longest_message = LONGEST_MESSAGE);

// The server's side: accepts the request whose head has been read. `received` is what came after the head.
WebSocket accept_websocket(Connection, const Headers& request, std::string received = {});

}
