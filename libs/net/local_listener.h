#pragma once

#include <filesystem>
#include <memory>

#include "base/result.h"
#include "net/connection.h"

namespace net {

// A Unix socket for programs of this user. The last copy removes its file.
class LocalListener {
 public:
  // Fails while another program listens there. A file that an ended program has left is replaced.
  static Result<LocalListener> bind(const std::filesystem::path&);

  Task<Result<Connection>> accept() const;  // an error if a program of another user connects

 private:
  std::shared_ptr<struct LocalListenerState> state_;
};

}
