#pragma once

#include <optional>
#include <string>
#include <string_view>

// Another user of this machine may be listening at the port where the user expects a server of their own.
namespace net {

struct Stranger {
  std::string user, address;  // "mallory", "127.0.0.1:8787"
  bool operator==(const Stranger&) const = default;
};

inline constexpr char RUN_BY_STRANGER[] =
    "That server is run by another user of this computer";  // why a request failed

// From now on, nothing is sent to a stranger unencrypted until the user has allowed it.
void refuse_other_users();
void trust(Stranger);
std::optional<Stranger> take_refused_stranger();  // none: nobody has been refused since the last call

// For this library's own connections: whether nothing may be sent there.
bool is_refused(std::string_view ip, int port);

// The id of a user, other than root and this one, who has a socket there. `sockets`: the contents of /proc/net/tcp or
// tcp6.
std::optional<unsigned> find_stranger(const std::string& sockets, std::string_view ip, int port);

}
