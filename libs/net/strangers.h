#pragma once

#include <optional>
#include <string>
#include <string_view>

// Another user of this machine may listen at the port where a server of one's own is expected.
namespace net {

struct Stranger {
  std::string user, address;  // "mallory", "127.0.0.1:8787"
  bool operator==(const Stranger&) const = default;
};

inline constexpr char RUN_BY_STRANGER[] =
    "That server is run by another user of this computer";  // why a request failed

// From now on nothing is sent to a stranger without encryption before the user has allowed it.
void beware_of_strangers();
void trust(Stranger);
std::optional<Stranger> take_refused_stranger();  // none: nobody was refused since the last call

// For this library's own connections: whether it is refused to send something there.
bool is_refused(std::string_view ip, int port);

// Who but root and oneself has a socket there, by what /proc/net/tcp or tcp6 holds.
std::optional<unsigned> find_stranger(const std::string& sockets, std::string_view ip, int port);

}
