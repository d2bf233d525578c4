#include "voice/session/media_path.h"

#include "voice/transport/discovery.h"

namespace voice {

using namespace std::chrono_literals;
using signaling::refusal;

namespace {

constexpr auto ASK_EVERY = 1s, ASK_FOR = 8s, KEEPALIVE_EVERY = 5s, LONGEST_OUTAGE = 10s;
constexpr auto LONGEST_SILENCE = 25s;  // longer than it takes to notice that the whole network is gone

}

Result<void> MediaPath::open(const net::UdpAddress& server, uint32_t ssrc, Time now) {
  const Wires::Udp udp = wires_.open_udp(server);
  if (udp == Wires::Udp::NotBound)
    return refusal(role_, {"Could not bind voice UDP socket", "Could not bind stream UDP socket"});
  if (udp == Wires::Udp::NotConnected)
    return refusal(role_, {"Could not connect voice UDP socket", "Could not connect stream UDP socket"});
  if (!wires_.send_datagram(transport::ip_discovery_request(ssrc)))
    return refusal(role_, {"Voice UDP discovery failed", "Stream UDP discovery failed"});
  is_open_ = true;
  discovery_ = {ssrc, now + ASK_EVERY, now + ASK_FOR};
  return {};
}

std::optional<net::UdpAddress> MediaPath::take_discovery_reply(std::string_view datagram) {
  const auto address = transport::parse_ip_discovery_reply(datagram, discovery_->ssrc);
  if (!address) return {};
  discovery_.reset();
  return *address;
}

void MediaPath::take_keepalive_answer(Time now) {
  answer_due_ = now + LONGEST_SILENCE;
}

void MediaPath::expect_answer(Time by) {
  if (answer_due_) answer_due_ = by;
  keepalive_at_ = {};
}

// A socket keeps the address from which it was opened. After a change of networks, for example to a VPN, it can still
// send from there, but nothing comes back.
Result<void> MediaPath::tick(Time now) {
  if (discovery_) {
    if (now >= discovery_->give_up_at)
      return refusal(role_, {"Discord voice UDP discovery timed out; check the network firewall",
                             "Discord stream UDP discovery timed out"});
    if (now < discovery_->ask_again_at) return {};
    discovery_->ask_again_at = now + ASK_EVERY;
    wires_.send_datagram(transport::ip_discovery_request(discovery_->ssrc));  // if it fails, the next may not
    return {};
  }
  if (!is_open_ || now < keepalive_at_) return {};
  if (answer_due_ && now >= *answer_due_) return refusal("Voice UDP keepalive failed");
  const bool is_doubtful = answer_due_ && *answer_due_ - now < LONGEST_SILENCE - KEEPALIVE_EVERY;
  keepalive_at_ = now + (is_doubtful ? ASK_EVERY : KEEPALIVE_EVERY);
  return send(transport::udp_keepalive(++keepalives_), "Voice UDP keepalive failed", now);
}

Result<void> MediaPath::send(std::string_view datagram, const char* failure, Time now) {
  if (wires_.send_datagram(datagram))
    failing_since_.reset();
  else if (!failing_since_)
    failing_since_ = now;
  else if (now - *failing_since_ >= LONGEST_OUTAGE)
    return refusal(failure);
  return {};
}

}
