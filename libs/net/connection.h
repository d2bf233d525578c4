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
  // Appends what has come, at least one byte; false: the other side has ended the connection, or close() was called.
  Task<bool> read(std::string& to) const;
  Task<bool> write(std::string bytes) const;
  void close() const;  // also for whoever reads or writes now

 private:
  friend Connection adopt_socket(int);
  friend Task<Result<Connection>> connect(std::string url);
  std::shared_ptr<class ByteStream> stream_;
};

// "https://…" encrypted, "http://…" plain; through the proxy that the environment names.
Task<Result<Connection>> connect(std::string url);

Connection adopt_socket(int descriptor);              // a connected one, which the connection closes
std::pair<Connection, Connection> connection_pair();  // two ends within this program

// Takes connections from this machine.
class Listener {
 public:
  explicit Listener(uint16_t port = 0);  // 0: any free one
  uint16_t port() const;                 // 0: the wanted one is taken
  Task<Connection> accept() const;

 private:
  std::shared_ptr<struct ListenerState> state_;
};

}
