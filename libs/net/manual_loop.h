#pragma once

#include <functional>
#include <memory>

#include "net/connection.h"
#include "net/http_client.h"
#include "net/task.h"

namespace net {

// Takes the place of the whole network for the tasks of one loop.
struct StandIn {
  std::function<Task<Result<HttpAnswer, HttpError>>(HttpRequest)> answer;
  std::function<Task<>(Connection)> serve;  // gets the other end of each connect()
};

// For tests: an event loop without a thread, which goes on only while it is turned. Its timers keep real time.
class ManualLoop {
 public:
  ManualLoop(Task<> main_task, StandIn);
  ~ManualLoop();  // what still runs ends with it

  bool turn();  // until every task waits, and none for blocking work; false: there was nothing to do

 private:
  std::unique_ptr<struct Loop> loop_;
};

}
