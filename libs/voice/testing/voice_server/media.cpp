/*
 * Takes the datagrams that reach the voice server, answers discovery and keepalives at once, and
 * checks the rest against the client that their address belongs to. What passes goes through
 * travel() on the way up, is handed to the others in the room, and goes through travel() again on
 * the way down to each. Discovery has to come first, since it stores the address by which later
 * datagrams find their client. A wrong verdict ends in complain(). Once a second each client with
 * a key is also sent padding and, if video came, a report.
 */
#include <algorithm>

#include "voice/testing/voice_server/rtcp.h"
#include "voice/testing/voice_server/state.h"
#include "voice/transport/wire.h"

// Datagrams: checked as the client sent them, then through the weather, and on to the others.
namespace voice::testing::server {
namespace {

using namespace std::chrono_literals;

constexpr size_t DISCOVERY_SIZE = 74, ADDRESS_END = 72, KEEPALIVE_SIZE = 8;
constexpr uint32_t DISCOVERY_REQUEST = 0x0001'0046, DISCOVERY_REPLY = 0x0002'0046, KEEPALIVE = 0x1337'CAFE,
                   KEEPALIVE_ANSWER = 0x1337'F00D;
constexpr uint32_t RTCP_DICE = 0;  // in place of an SSRC, so that reports don't move the fates of media

// False: it is lost.
bool travel(State& state, Client& client, VoiceServer::Way way, uint32_t ssrc, std::function<void(Client&)> arrive) {
  const Time now = Time::clock::now();
  // No arrivals means a loss, and several mean that the datagram is delivered more than once.
  const std::vector<Time> arrivals = client.routes[way].arrivals(ssrc, now);
  for (const Time arrival : arrivals) {
    if (arrival > now)
      state.at(arrival, client, arrive);
    else
      arrive(client);
  }
  state.counts.lost += arrivals.empty();
  return !arrivals.empty();
}

bool send_down(State& state, Client& client, uint32_t ssrc, Result<std::string> sealed) {
  // A failure to seal returns false without asking the weather or counting a loss. The address is
  // read on arrival, so a delayed packet goes to the newest one that was discovered.
  return sealed && travel(state, client, VoiceServer::Down, ssrc,
                          [&state, bytes = std::move(*sealed)](Client& to) { state.udp.send_to(*to.address, bytes); });
}

void send_rtp(State& state, Client& client, Rtp packet) {
  const uint16_t number = client.transport_sequence++;
  packet.transport_sequence = number;
  // Lost packets use up numbers too. take_rtcp() looks here to see whether a client reports a
  // number that it can't have got, so each outcome is stored under the number that was sent.
  client.was_let_through[number] = send_down(state, client, packet.ssrc, client.cipher->seal(packet));
}

void send_rtcp(State& state, Client& client, std::string_view compound) {
  send_down(state, client, RTCP_DICE, client.cipher->seal_rtcp(compound));
}

void note_arrival(Arrivals& arrivals, const Rtp& packet) {
  if (arrivals.received++ == 0) arrivals.first = arrivals.highest = packet.sequence;
  // The cast makes the distance signed across the 16-bit wrap: after 65535, a packet numbered 2 is
  // 3 ahead, while one that comes late is negative and moves nothing.
  arrivals.highest += std::max<int16_t>(int16_t(packet.sequence - arrivals.highest), 0);
}

void forward(State& state, Client& from, const Rtp& packet) {
  // Runs after the trip up, so what the weather loses there shows as loss in report_on_video().
  if (packet.type == RTP_H264) note_arrival(from.video, packet);
  for (Client* other : from.room->others(from)) {
    send_rtp(state, *other, packet);
    ++state.counts.forwarded;
  }
}

// An op 5 may be lost with a socket, so one who was cut is let off.
void expect_speaking(State& state, Client& client) {
  state.at(Time::clock::now() + state.patience, client, [&state](Client& speaker) {
    if (!speaker.has_said_speaking && speaker.cuts == 0) complain(state, speaker, {.text = "sent sound without op 5"});
  });
}

Verdict take_rtp(State& state, Client& client, std::string_view datagram) {
  auto packet = client.cipher->open(datagram);
  if (!packet) return wrong("sent RTP that doesn't open");
  const struct {
    uint8_t type;
    uint32_t ssrc;
    uint64_t& count;
  } kinds[] = {{RTP_OPUS, client.audio_ssrc, state.counts.audio_packets},
               {RTP_H264, client.video_ssrc, state.counts.video_packets},
               {RTP_RTX, client.rtx_ssrc, state.counts.resent_packets}};
  const auto kind = std::ranges::find(kinds, packet->type, [](const auto& row) { return row.type; });
  if (kind == std::end(kinds) || kind->ssrc != packet->ssrc) return wrong("sent RTP on a wrong SSRC");
  ++kind->count;
  if (packet->type == RTP_OPUS && !std::exchange(client.has_sounded, true)) expect_speaking(state, client);
  if (state.tap)
    state.tap({client.room->server, client.user, packet->type, packet->marker, packet->ssrc, packet->payload});
  const uint32_t ssrc = packet->ssrc;
  travel(state, client, VoiceServer::Up, ssrc,
         [&state, opened = std::move(*packet)](Client& from) { forward(state, from, opened); });
  return {};
}

void route(State& state, Client& from, const Feedback& feedback) {
  ServerCounts& counts = state.counts;
  // The array has to keep the order of Feedback::Kind, whose value is the index.
  ++*std::array{&counts.receiver_reports, &counts.nacks, &counts.picture_losses, &counts.transport_feedbacks,
                &counts.sender_reports}[feedback.kind];
  // A sender report goes to all the others, other feedback to those whose SSRC it names.
  // Transport-wide feedback names none, so it is only counted.
  for (Client* other : from.room->others(from))
    if (feedback.kind == Feedback::SenderReport ||
        std::ranges::any_of(feedback.about, [&](uint32_t ssrc) { return other->has_ssrc(ssrc); }))
      send_rtcp(state, *other, feedback.bytes);
}

Verdict take_rtcp(State& state, Client& client, std::string_view datagram) {
  auto all = client.cipher->open_rtcp(datagram).and_then(read_feedback);
  if (!all) return wrong("sent RTCP that doesn't open, or is malformed");
  // The whole compound is checked before any of it is routed, so one bad packet stops the rest as
  // well.
  for (const Feedback& feedback : *all) {
    if (!client.has_ssrc(feedback.sender)) return wrong("sent RTCP from a wrong SSRC");
    if (!std::ranges::all_of(feedback.received, [&](uint16_t number) { return bool(client.was_let_through[number]); }))
      return wrong("reported a packet that never reached it");
  }
  travel(state, client, VoiceServer::Up, RTCP_DICE, [&state, all = std::move(*all)](Client& from) {
    for (const Feedback& feedback : all) route(state, from, feedback);
  });
  return {};
}

Verdict take_sealed(State& state, Client& client, std::string_view datagram) {
  if (!client.cipher || datagram.size() < sizeof(uint32_t)) return wrong("sent a datagram that is nothing");
  const uint32_t counter = read_u32(datagram, datagram.size() - sizeof counter);
  if (!client.counters.is_fresh(counter)) return wrong("used a counter twice");
  client.counters.note(counter);
  return transport::is_rtcp(datagram) ? take_rtcp(state, client, datagram) : take_rtp(state, client, datagram);
}

void discover(State& state, uint32_t ssrc, const net::UdpAddress& from) {
  for (const auto& [id, room] : state.rooms)
    for (const auto& [user, client] : room.clients) {
      if (client->audio_ssrc != ssrc) continue;
      client->address = from;
      // A plain pointer, which remove() has to erase. A client that discovers from a second
      // address keeps both entries.
      state.addresses[from] = client.get();
      ++state.counts.discoveries;
      std::string reply;
      append_u32(reply, DISCOVERY_REPLY);
      append_u32(reply, ssrc);
      reply += to_string(from.ip);
      // Pads the text of the address with zeros up to byte 72, so that the port fills the last two
      // of the 74 bytes.
      reply.resize(ADDRESS_END);
      append_u16(reply, from.port);
      state.udp.send_to(from, reply);
    }
}

// Only when video came since the last one.
void report_on_video(State& state, Client& sender) {
  Arrivals& video = sender.video;
  const int64_t expected = video.highest - video.first + 1, arrived = video.received - video.received_at_report;
  const int64_t due = expected - video.expected_at_report;
  // Leaving before the marks below are moved carries the losses of a silent second over to the
  // next report.
  if (arrived == 0) return;
  video.expected_at_report = expected;
  video.received_at_report = video.received;
  // With 100 due and 75 arrived the fraction is 256 * 25 / 100 = 64, a quarter. It fits in a byte
  // because arrived is at least 1 here, and duplicates, which can push arrived past due, give 0.
  std::string compound = receiver_report(sender.video_ssrc, due > arrived ? uint8_t(256 * (due - arrived) / due) : 0,
                                         uint32_t(expected - video.received), uint32_t(video.highest));
  for (const Route& route : sender.routes)
    if (route.weather().remb) compound += remb(sender.video_ssrc, *route.weather().remb);
  send_rtcp(state, sender, compound);
}

}

void take_datagram(State& state, const net::Datagram& datagram) {
  const std::string_view bytes = datagram.bytes;
  if (bytes.size() == DISCOVERY_SIZE && read_u32(bytes, 0) == DISCOVERY_REQUEST)
    return discover(state, read_u32(bytes, 4), datagram.from);
  if (bytes.size() == KEEPALIVE_SIZE && read_u32(bytes, 0) == KEEPALIVE) {
    ++state.counts.keepalives;
    std::string answer;
    append_u32(answer, KEEPALIVE_ANSWER);
    state.udp.send_to(datagram.from, answer.append(bytes.substr(answer.size())));
    return;
  }
  const auto sender = state.addresses.find(datagram.from);
  if (sender == state.addresses.end()) return;  // the last packets of one who has left
  // complain() removes the client and its addresses, so neither the iterator nor the client may be
  // used afterwards.
  if (const Verdict verdict = take_sealed(state, *sender->second, bytes); !verdict)
    complain(state, *sender->second, verdict.error());
}

void report_every_second(State& state, Client& first) {
  state.at(Time::clock::now() + 1s, first, [&state](Client& client) {
    send_rtp(state, client, {.type = RTP_PADDING, .sequence = client.padding_sequence++, .ssrc = OWN_SSRC});
    report_on_video(state, client);
    // The chain keeps itself going and is started once per client, as select_protocol() refuses a
    // second selection.
    report_every_second(state, client);
  });
}

}
