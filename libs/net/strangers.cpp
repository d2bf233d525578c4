#include "net/strangers.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <sstream>
#include <vector>

#include <arpa/inet.h>
#include <fmt/format.h>
#include <pwd.h>
#include <unistd.h>

#include "base/files.h"

namespace net {
namespace {

std::atomic<bool> is_wary = false;
std::mutex mutex;
std::vector<Stranger> trusted;
std::optional<Stranger> refused;

// An address as the kernel's tables write it.
std::string hexadecimal(const std::string& ip) {
  uint32_t words[4] = {};
  if (inet_pton(AF_INET, ip.c_str(), words) == 1) return fmt::format("{:08X}", words[0]);
  inet_pton(AF_INET6, ip.c_str(), words);
  return fmt::format("{:08X}{:08X}{:08X}{:08X}", words[0], words[1], words[2], words[3]);
}

std::string name_of(unsigned user) {
  constexpr size_t ENOUGH = 4096;
  char room[ENOUGH];
  passwd entry, *found = nullptr;
  getpwuid_r(user, &entry, room, sizeof room, &found);
  return found ? found->pw_name : std::to_string(user);
}

}

void refuse_other_users() {
  is_wary = true;
}

void trust(Stranger stranger) {
  const std::scoped_lock lock(mutex);
  trusted.push_back(std::move(stranger));
}

std::optional<Stranger> take_refused_stranger() {
  const std::scoped_lock lock(mutex);
  return std::exchange(refused, {});
}

bool is_refused(std::string_view ip, int port) {
  if (!is_wary) return false;
  for (const char* table : {"/proc/net/tcp", "/proc/net/tcp6"}) {
    const auto user = find_stranger(files::read(table).value_or(""), ip, port);
    if (!user) continue;
    Stranger stranger{name_of(*user), fmt::format(fmt::runtime(ip.contains(':') ? "[{}]:{}" : "{}:{}"), ip, port)};
    const std::scoped_lock lock(mutex);
    if (std::ranges::count(trusted, stranger)) continue;
    refused = std::move(stranger);
    return true;
  }
  return false;
}

// Looks at all sockets, not only listening ones, since the listening one may be closed as soon as it has our
// connection.
std::optional<unsigned> find_stranger(const std::string& sockets, std::string_view ip, int port) {
  const std::string wanted_ip = hexadecimal(std::string(ip)), wanted_port = fmt::format(":{:04X}", port);
  std::istringstream lines(sockets);
  for (std::string line, skipped, local; std::getline(lines, line);) {
    std::istringstream columns(line);
    unsigned user = 0;
    columns >> skipped >> local >> skipped >> skipped >> skipped >> skipped >> skipped >> user;
    if (!columns || !local.ends_with(wanted_port) || user == 0 || user == getuid()) continue;
    local.resize(local.size() - wanted_port.size());
    const bool is_any = local.find_first_not_of('0') == local.npos;
    if (is_any || local.ends_with(wanted_ip)) return user;
  }
  return {};
}

}
