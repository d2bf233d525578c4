#include "net/udp.h"

#include <algorithm>

#include <arpa/inet.h>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/udp.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <fcntl.h>

#include "net/loop.h"

namespace asio = boost::asio;
using asio::ip::udp;
using boost::system::error_code;

namespace net {

struct UdpState {
  udp::socket socket{loop_context()};
  std::array<char, 65536> buffer;
};

namespace {

// Large, since key frames arrive in bursts. The system may grant less.
constexpr int BUFFER_WISH = 2 << 20;

udp::endpoint endpoint_of(const UdpAddress& address) {
  const auto& bytes = address.ip.bytes;
  if (address.ip.is_v6) return {asio::ip::address_v6(bytes), address.port};
  return {asio::ip::address_v4({bytes[0], bytes[1], bytes[2], bytes[3]}), address.port};
}

UdpAddress address_of(const udp::endpoint& endpoint) {
  UdpAddress address{.ip = {.is_v6 = endpoint.address().is_v6()}, .port = endpoint.port()};
  if (address.ip.is_v6)
    address.ip.bytes = endpoint.address().to_v6().to_bytes();
  else
    std::ranges::copy(endpoint.address().to_v4().to_bytes(), address.ip.bytes.begin());
  return address;
}

Task<> wait_for_datagram(std::shared_ptr<UdpState> state) {
  co_await state->socket.async_wait(udp::socket::wait_read, asio::use_awaitable);
}

}

std::optional<IpAddress> parse_ip_address(std::string_view text) {
  if (text.contains('\0')) return {};
  IpAddress address{.is_v6 = text.contains(':')};
  if (inet_pton(address.is_v6 ? AF_INET6 : AF_INET, std::string(text).c_str(), address.bytes.data()) != 1) return {};
  return address;
}

std::string to_string(const IpAddress& address) {
  char text[INET6_ADDRSTRLEN];
  return inet_ntop(address.is_v6 ? AF_INET6 : AF_INET, address.bytes.data(), text, sizeof text);
}

Result<UdpSocket> UdpSocket::bind(UdpAddress address) {
  UdpSocket made;
  made.state_ = std::make_shared<UdpState>();
  udp::socket& socket = made.state_->socket;
  const udp::endpoint endpoint = endpoint_of(address);
  error_code failure, refused_wish;
  if (socket.open(endpoint.protocol(), failure) || socket.non_blocking(true, failure) || socket.bind(endpoint, failure))
    return std::unexpected(base::Error{failure.message()});
  fcntl(socket.native_handle(), F_SETFD, FD_CLOEXEC);
  socket.set_option(udp::socket::receive_buffer_size(BUFFER_WISH), refused_wish);
  return made;
}

Result<void> UdpSocket::connect(UdpAddress address) const {
  error_code failure;
  if (state_->socket.connect(endpoint_of(address), failure)) return std::unexpected(base::Error{failure.message()});
  return {};
}

uint16_t UdpSocket::port() const {
  return state_->socket.local_endpoint().port();
}

bool UdpSocket::send(std::string_view bytes) const {
  error_code failure;
  state_->socket.send(asio::buffer(bytes), 0, failure);
  return !failure;
}

bool UdpSocket::send_to(UdpAddress address, std::string_view bytes) const {
  error_code failure;
  state_->socket.send_to(asio::buffer(bytes), endpoint_of(address), 0, failure);
  return !failure;
}

Task<> UdpSocket::readable() const {
  return wait_for_datagram(state_);
}

std::optional<Datagram> UdpSocket::take() const {
  udp::endpoint from;
  error_code failure;  // may also report that an earlier datagram reached nobody
  const size_t size = state_->socket.receive_from(asio::buffer(state_->buffer), from, 0, failure);
  if (failure) return {};
  return Datagram{{state_->buffer.data(), size}, address_of(from)};
}

}
