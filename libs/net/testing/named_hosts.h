#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

namespace net::testing {

// Hosts of the Internet under their own names, encrypted, for this process alone: its environment names them a proxy
// and a certificate. Behind all of them stands one server of this machine, which tells them apart by the "Host" header.
// One more host may have a server of its own.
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
