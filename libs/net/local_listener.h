#pragma once

#include <filesystem>
#include <memory>

#include "base/result.h"
#include "net/connection.h"

namespace net {

// A Unix socket for the programs of this user. Its file goes with the last copy.
class LocalListener {
 public:
  // Fails while another program listens there. The file of one that has ended is replaced.
  static Result<LocalListener> bind(const std::filesystem::path&);

  Task<Result<Connection>> accept() const;  // another user's program is a failure

 private:
  std::shared_ptr<struct LocalListenerState> state_;
};

}
