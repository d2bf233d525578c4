#pragma once

#include <functional>
#include <memory>

#include "net/connection.h"
#include "net/http_client.h"
#include "net/task.h"

namespace net {

// Replaces the whole network for the tasks of one loop.
struct StandIn {
  std::function<Task<Result<HttpAnswer, HttpError>>(HttpRequest)> answer;
  std::function<Task<>(Connection)> serve;  // gets the other end of each connect()
};

// For tests: an event loop without a thread, which runs only during turn(). Its timers keep real time.
class ManualLoop {
 public:
  ManualLoop(Task<> main_task, StandIn);
  ~ManualLoop();  // ends tasks that still run

  bool turn();  // runs until every task waits, and no blocking work is left; false: there was nothing to do

 private:
  std::unique_ptr<struct Loop> loop_;
};

}
