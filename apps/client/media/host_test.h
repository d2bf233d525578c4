#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include <arpa/inet.h>
#include <fmt/format.h>
#include <sys/socket.h>
#include <unistd.h>

namespace media {

// A local HTTP host for tests. Each connection has its own thread, on which `answer` sends the response.
class LocalHost {
 public:
  using Answer = std::function<void(int client, std::string_view request)>;

  explicit LocalHost(Answer answer) {
    sockaddr_in place{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof place;
    bind(socket_, reinterpret_cast<sockaddr*>(&place), size);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&place), &size);
    listen(socket_, 16);
    address = fmt::format("http://127.0.0.1:{}", ntohs(place.sin_port));
    thread_ = std::thread([this, answer = std::move(answer)] { serve(answer); });
  }
  ~LocalHost() {
    shutdown(socket_, SHUT_RDWR);
    thread_.join();
    close(socket_);
  }

  std::string address;

 private:
  void serve(const Answer& answer) const {
    std::vector<std::jthread> clients;
    for (int client; (client = accept(socket_, nullptr, nullptr)) >= 0;)
      clients.emplace_back([&answer, client] {
        char request[2000]{};
        if (recv(client, request, sizeof request - 1, 0) > 0) answer(client, request);
        close(client);
      });
  }

  const int socket_ = socket(AF_INET, SOCK_STREAM, 0);
  std::thread thread_;
};

// False: the client has gone.
inline bool say(int client, std::string_view text) {
  return send(client, text.data(), text.size(), MSG_NOSIGNAL) == ssize_t(text.size());
}

}
