#include <cstdlib>
#include <filesystem>
#include <thread>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <netinet/in.h>
#include <openssl/ssl.h>
#include <sys/socket.h>
#include <unistd.h>

#include "net/connection.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "net/testing/certificate.h"

namespace {

// Answers every encrypted connection's first bytes with the same text.
class EncryptedServer {
 public:
  EncryptedServer() {
    sockaddr_in place{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof place;
    ::bind(listener_, reinterpret_cast<sockaddr*>(&place), size);
    ::getsockname(listener_, reinterpret_cast<sockaddr*>(&place), &size);
    ::listen(listener_, 8);
    port = ntohs(place.sin_port);
    thread_ = std::thread([this] { serve(); });
  }

  ~EncryptedServer() {
    ::shutdown(listener_, SHUT_RDWR);
    thread_.join();
    ::close(listener_);
    std::filesystem::remove(certificate_file);
  }

  std::string certificate_file = std::filesystem::temp_directory_path() / fmt::format("talverno-{}.pem", ::getpid());
  uint16_t port = 0;

 private:
  void serve() {
    for (int socket; (socket = ::accept(listener_, nullptr, nullptr)) >= 0; ::close(socket)) {
      const std::unique_ptr<SSL, void (*)(SSL*)> connection(SSL_new(context_.get()), SSL_free);
      SSL_set_fd(connection.get(), socket);
      char received[4096];
      if (SSL_accept(connection.get()) != 1 || SSL_read(connection.get(), received, sizeof received) <= 0) continue;
      constexpr std::string_view ANSWER = "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: 5\r\n\r\nhello";
      SSL_write(connection.get(), ANSWER.data(), int(ANSWER.size()));
      SSL_shutdown(connection.get());
    }
  }

  static constexpr std::string_view HOSTS[] = {"localhost"};
  std::shared_ptr<SSL_CTX> context_ = net::testing::identity_of(HOSTS, certificate_file);
  int listener_ = ::socket(AF_INET, SOCK_STREAM, 0);
  std::thread thread_;
};

}

TEST_CASE("a server is believed when its certificate is good for its name") {
  const EncryptedServer server;
  const auto main = [&]() -> net::Task<> {
    const net::HttpClient client("Tester");
    const std::string right = fmt::format("https://localhost:{}", server.port);
    const std::string wrong = fmt::format("https://127.0.0.1:{}", server.port);
    struct Case {
      const char* certificates;
      std::string address, expected;
    };
    const Case cases[] = {
        {server.certificate_file.c_str(), right, "hello"},
        {server.certificate_file.c_str(), wrong, "SSL: no alternative certificate subject name matches target"},
        {nullptr, right, "SSL certificate problem: self"},
    };
    for (const auto& [certificates, address, expected] : cases) {
      certificates ? ::setenv("SSL_CERT_FILE", certificates, 1) : ::unsetenv("SSL_CERT_FILE");
      CAPTURE(address);
      net::HttpRequest request{.url = address};
      const auto answer = co_await client.send(std::move(request));
      CHECK((answer ? answer->body : answer.error().text).starts_with(expected));
      const auto connection = co_await net::connect(address);
      if (!connection) {
        CHECK(connection.error().text.starts_with(expected));
        continue;
      }
      std::string text;
      CHECK(co_await connection->write("anything"));
      while (co_await connection->read(text)) {
      }
      CHECK(text.ends_with(expected));
    }
  };
  net::run_loop(main());
}
