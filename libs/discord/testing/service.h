#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "discord/testing/call.h"
#include "discord/testing/gateway.h"
#include "discord/testing/request.h"
#include "net/connection.h"

namespace discord::testing {

// The test server without a port or a thread: ChatServer gives it both, LocalServer runs it inside a test.
class Service {
 public:
  Service();  // with the two empty guilds of furniture.h
  Service(const Service&) = delete;

  // The next request whose path begins with this goes wrong. "/gateway" works, too.
  void fault(std::string path_prefix, Fault);
  void set_sloppy(Sloppiness = SLOPPY);
  std::vector<Seen> seen(std::string_view path_prefix) const;

  net::Task<> serve(net::Connection);  // HTTP/1.1 and the gateway, until the client goes

  // The two steps of one request. The caller carries out the fault, unless it is an error answer.
  std::optional<Fault> receive(const Seen&);
  Answer respond(const Seen&, const std::optional<Fault>&);

  World world;
  Gateway gateway{world};

 private:
  std::vector<std::pair<std::string, Fault>> faults_;
  std::vector<Seen> seen_;
};

}
