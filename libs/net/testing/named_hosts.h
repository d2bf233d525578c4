#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

namespace net::testing {

// Lets this process reach hosts of the Internet by their real names, encrypted, though one server on this machine
// answers for all of them; it tells them apart by the "Host" header. This works by a proxy and a certificate, named in
// the environment. One more host may have a server of its own.
class NamedHosts {
 public:
  struct Host {
    std::string_view name;
    uint16_t port;
  };
  NamedHosts(std::span<const std::string_view> names, uint16_t port_behind, Host another = {});
  ~NamedHosts();

 private:
  std::unique_ptr<struct Proxy> proxy_;
};

}
