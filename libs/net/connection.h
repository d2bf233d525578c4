#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "base/result.h"
#include "net/task.h"

namespace net {

// A stream of bytes to another program. Copies share it; one task may read while another writes.
class Connection {
 public:
  // Waits for at least one byte, and appends what has arrived. False: the other side has ended the connection, or
  // close() was called.
  Task<bool> read(std::string& to) const;
  Task<bool> write(std::string bytes) const;
  void close() const;  // also ends a read() or write() that is waiting

 private:
  friend Connection adopt_socket(int);
  friend Task<Result<Connection>> connect(std::string url);
  std::shared_ptr<class ByteStream> stream_;
};

// "https://…" encrypted, "http://…" plain; uses the proxy that the environment names.
Task<Result<Connection>> connect(std::string url);

Connection adopt_socket(int descriptor);              // takes over a connected socket, and closes it in the end
std::pair<Connection, Connection> connection_pair();  // two ends within this program

// Takes connections from this machine.
class Listener {
 public:
  explicit Listener(uint16_t port = 0);  // 0: any free one
  uint16_t port() const;                 // 0: the port is already in use
  Task<Connection> accept() const;

 private:
  std::shared_ptr<struct ListenerState> state_;
};

}
