#include "net/testing/named_hosts.h"

#include <array>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <fmt/format.h>
#include <netinet/in.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "net/testing/certificate.h"

namespace net::testing {
namespace {

using Encrypted = std::unique_ptr<SSL, decltype([](SSL* connection) { SSL_free(connection); })>;

constexpr const char *PROXY = "https_proxy", *CERTIFICATES = "SSL_CERT_FILE";

sockaddr_in place(uint16_t port) {
  return {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
}

bool send_all(int socket, std::string_view bytes) {
  return ::send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size());
}

// Passes data on in both directions until one side ends the connection.
void pass_on(SSL* client, int client_socket, int server) {
  std::array<char, 16 << 10> bytes;
  std::array<pollfd, 2> sides{{{client_socket, POLLIN, 0}, {server, POLLIN, 0}}};
  while (SSL_pending(client) || ::poll(sides.data(), sides.size(), -1) > 0) {
    if (SSL_pending(client) || sides[0].revents) {
      const int count = SSL_read(client, bytes.data(), int(bytes.size()));
      if (count <= 0 && SSL_get_error(client, count) != SSL_ERROR_WANT_READ) return;
      if (count > 0 && !send_all(server, {bytes.data(), size_t(count)})) return;
    }
    if (!std::exchange(sides[1].revents, 0)) continue;
    const ssize_t count = ::recv(server, bytes.data(), bytes.size(), 0);
    if (count <= 0 || SSL_write(client, bytes.data(), int(count)) <= 0) return;
  }
}

}

struct Proxy {
  Proxy(std::vector<std::string_view> names, uint16_t port_behind, NamedHosts::Host another)
      : behind(port_behind), other(another) {
    if (!other.name.empty()) names.push_back(other.name);
    identity = identity_of(names, certificate_file);
    sockaddr_in own = place(0);
    socklen_t size = sizeof own;
    ::bind(listener, reinterpret_cast<sockaddr*>(&own), size);
    ::getsockname(listener, reinterpret_cast<sockaddr*>(&own), &size);
    ::listen(listener, 64);
    ::setenv(PROXY, fmt::format("http://127.0.0.1:{}", ntohs(own.sin_port)).c_str(), 1);
    ::setenv(CERTIFICATES, certificate_file.c_str(), 1);
    accepting = std::thread([this] { accept_all(); });
  }

  ~Proxy() {
    ::unsetenv(PROXY);
    ::unsetenv(CERTIFICATES);
    ::shutdown(listener, SHUT_RDWR);
    accepting.join();
    for (const int socket : sockets) ::shutdown(socket, SHUT_RDWR);
    connections.clear();
    for (const int socket : sockets) ::close(socket);
    ::close(listener);
    std::filesystem::remove(certificate_file);
  }

  void accept_all() {
    for (int client; (client = ::accept(listener, nullptr, nullptr)) >= 0;) {
      const int server = ::socket(AF_INET, SOCK_STREAM, 0);
      sockets.insert(sockets.end(), {client, server});
      connections.emplace_back([=, this] {
        serve(client, server);
        for (const int socket : {client, server}) ::shutdown(socket, SHUT_RDWR);
      });
    }
  }

  void serve(int client, int server) const {
    std::array<char, 4096> asked{};  // "CONNECT discord.com:443 …"
    if (::recv(client, asked.data(), asked.size(), 0) <= 0 || !send_all(client, "HTTP/1.1 200 Go on\r\n\r\n")) return;
    const Encrypted connection(SSL_new(identity.get()));
    SSL_clear_mode(connection.get(), SSL_MODE_AUTO_RETRY);  // else reading waits for more than has arrived
    SSL_set_fd(connection.get(), client);
    const bool is_other = !other.name.empty() && std::string_view(asked.data()).contains(other.name);
    const sockaddr_in there = place(is_other ? other.port : behind);
    if (SSL_accept(connection.get()) != 1) return;
    if (::connect(server, reinterpret_cast<const sockaddr*>(&there), sizeof there) == 0)
      pass_on(connection.get(), client, server);
  }

  const uint16_t behind;
  const NamedHosts::Host other;
  const std::string certificate_file =
      std::filesystem::temp_directory_path() / fmt::format("talverno-hosts-{}.pem", ::getpid());
  std::shared_ptr<SSL_CTX> identity;
  const int listener = ::socket(AF_INET, SOCK_STREAM, 0);
  std::vector<int> sockets;
  std::vector<std::jthread> connections;
  std::thread accepting;
};

NamedHosts::NamedHosts(std::span<const std::string_view> names, uint16_t port_behind, Host another)
    : proxy_(std::make_unique<Proxy>(std::vector(names.begin(), names.end()), port_behind, another)) {}

NamedHosts::~NamedHosts() = default;

}
