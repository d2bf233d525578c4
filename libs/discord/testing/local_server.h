#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "discord/testing/service.h"
#include "net/manual_loop.h"

namespace discord::testing {

// What becomes of a request on its way.
enum class Fate { Fine, LateRequest, LateAnswer, LostRequest, LostAnswer, Refused, RateLimited };

// The furnished test server on the test's own thread, without a port. Its world may be read and changed at any time.
// Of the faults, Stall holds the answer back until release(); Cut and Garble lose it; Slow does nothing.
class LocalServer : public Service {
 public:
  LocalServer();

  Person& person(std::string_view name);
  Guild& guild(Snowflake id) { return world.guilds.at(id); }
  Channel& channel(Snowflake id) { return world.channels.at(id); }

  // A request in somebody's name, as if from another client of theirs.
  struct Reply {
    int status = 0;
    json::Value body;
  };
  Reply ask(std::string_view who, std::string method, std::string path, const json::Value& body = {},
            net::Headers = {});

  std::function<Fate(const Seen&)> weather;  // decides about each request; none: all is fine

  // The answers that a Stall or the weather holds back. The one that has waited longest is first.
  size_t held_back() const { return held_back_.size(); }
  void release(size_t which);
  void release();

  net::StandIn stand_in();  // for the loop of a client, which must end before this server does

 private:
  net::Task<Result<net::HttpAnswer, net::HttpError>> answer_request(net::HttpRequest);

  std::vector<net::Queue<bool>> held_back_;
};

}
