/*
 * Plays clients against a voice server in the same event loop and checks what each side gets to
 * see. A test hands `run` a coroutine, which receives a fresh server and has 60 seconds to finish.
 * Constructing a client admits its user, opening connects the socket, and joining goes through the
 * handshake up to the key, without which no media can be sealed or opened. Waiting methods throw
 * away whatever doesn't match, so the order in which a test waits is part of what it checks.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "net/runtime.h"
#include "net/udp.h"
#include "net/websocket.h"
#include "voice/signaling/messages.h"
#include "voice/testing/voice_server.h"
#include "voice/testing/weather.h"
#include "voice/transport/discovery.h"
#include "voice/transport/wire.h"
#include "voice/video/rtp/rtcp.h"
#include "voice/video/rtp/transport_feedback.h"

namespace voice::testing {
namespace {

using namespace std::chrono_literals;
using net::Task;

constexpr uint64_t SERVER = 100;

// A client that does only what its test says. It waits without a limit: the test has one.
struct Caller {
  // The ticket comes from the server object directly; its token and endpoint are what the later
  // handshake uses.
  Caller(VoiceServer& server, UserId user) {
    const Admission admission = server.admit(SERVER, 200, user, "session");
    login = {admission.endpoint, admission.token, "session", user, SERVER, 200};
  }

  Task<> open() { socket = (co_await net::open_websocket(login.endpoint + "/?v=8")).value(); }
  void say(const signaling::Signal& signal) { socket->send(signal.bytes, signal.is_binary); }

  // The fields of the next text message with that op; when the socket closes first, its code.
  Task<json::Value> hear(std::optional<uint64_t> op) {
    // Messages with another op are dropped for good. Waiting for a late op therefore loses the
    // earlier ones, though their numbers still move `last_sequence`.
    while (true) {
      const auto message = co_await socket->receive();
      if (!message) co_return message.error().code;
      // A binary message is read as an empty value: it matches no op and leaves `last_sequence` as
      // it was.
      const json::Value envelope = message->binary ? json::Value() : json::parse(message->bytes).value();
      last_sequence = envelope["seq"].integer().value_or(last_sequence);
      if (op && envelope["op"].integer() == op) co_return envelope["d"];
    }
  }
  // Without an op nothing matches, so the loop in `hear` ends only when the socket does.
  Task<json::Value> close_code() { return hear({}); }

  Task<std::string> datagram() {
    while (true) {
      // Looks before it waits, since a datagram may already lie in the socket, and looks again
      // after each wake-up.
      if (const auto taken = udp.take()) co_return std::string(taken->bytes);
      co_await udp.readable();
    }
  }
  Task<Rtp> media() {
    while (true)
      if (const auto packet = cipher->open(co_await datagram()); packet && packet->type != RTP_PADDING)
        co_return *packet;
  }
  // Media that arrives in between doesn't open as RTCP and is passed over.
  Task<video::RtcpFeedback> feedback(uint32_t about) {
    while (true)
      if (const auto compound = cipher->open_rtcp(co_await datagram()))
        co_return video::read_rtcp_feedback(*compound, about).value();
  }

  // Each step needs the one before: op 2 brings the SSRCs and the server's UDP address, discovery
  // needs both, op 4 comes after the discovered address is sent, and the cipher needs the key in
  // op 4.
  Task<> join() {
    co_await open();
    say(signaling::build_identify(Role::Call, login));
    const auto ready = signaling::read_ready(Role::Call, co_await hear(2), true).value();
    audio = ready.ssrcs.audio;
    video = ready.ssrcs.video;
    udp.connect(ready.server).value();
    udp.send(transport::ip_discovery_request(audio));
    say(signaling::build_select_protocol(Role::Call,
                                         transport::parse_ip_discovery_reply(co_await datagram(), audio).value()));
    cipher.emplace(signaling::read_session_description(Role::Call, co_await hear(4), true).value().key);
    // Speaking flags of 0 name the SSRC but don't permit sound: the case "without op 5" sends Opus
    // after this and is refused.
    say(signaling::build_speaking(0, audio));
    say(signaling::build_video({audio}, {}));
  }
  // Needs the cipher, so only after `join`.
  void send(const Rtp& packet) { udp.send(cipher->seal(packet).value()); }
  void send_rtcp(std::string_view compound) { udp.send(cipher->seal_rtcp(compound).value()); }

  Login login;
  std::optional<net::WebSocket> socket;
  // Survives a new `open`, so that a resume can name the last message heard on the old socket.
  int64_t last_sequence = -1;
  net::UdpSocket udp = net::UdpSocket::bind({net::LOOPBACK, 0}).value();
  uint32_t audio = 0, video = 0;
  std::optional<transport::Cipher> cipher;
};

void run(const std::function<Task<>(VoiceServer&)>& script) {
  VoiceServer server;
  bool is_done = false;
  // Gives the script a result, so that a finished one can be told from one that ran out of time.
  // Both lambdas are named because a coroutine reads its captures from the closure, which must
  // outlive it.
  const auto whole = [&]() -> Task<bool> {
    co_await script(server);
    co_return true;
  };
  const auto limited = [&]() -> Task<> { is_done = (co_await net::within(60s, whole())).has_value(); };
  net::run_loop(limited());
  // A script that hangs ends here as a failed check.
  CHECK(is_done);
}

}

TEST_CASE("voice server: what a client does wrong closes its socket and is told") {
  // Each misstep is a plain function pointer, so it captures nothing and acts only through the
  // client it is given. `has_joined` chooses between a full handshake and a bare socket.
  static const struct {
    bool has_joined;
    void (*misstep)(Caller&);
    int code;
    const char* complaint;
  } CASES[] = {
      {false, [](Caller& ana) { ana.say(signaling::build_heartbeat(1, -1)); }, 4003, "before it identified"},
      {false,
       [](Caller& ana) {
         ana.login.token = "guessed";
         ana.say(signaling::build_identify(Role::Call, ana.login));
       },
       4004, "without a ticket"},
      {true, [](Caller& ana) { ana.say(signaling::build_identify(Role::Call, ana.login)); }, 4005, "twice"},
      {true, [](Caller& ana) { ana.say(signaling::build_heartbeat(1, 99)); }, 4002, "never sent"},
      {true, [](Caller& ana) { ana.say(signaling::build_speaking(1, ana.video)); }, 4002, "another's SSRC"},
      {true, [](Caller& ana) { ana.say({"\x1Ajunk", true}); }, 4002, "key package is malformed"},
      {true, [](Caller& ana) { ana.send({.type = RTP_OPUS, .ssrc = ana.video}); }, 4002, "wrong SSRC"},
      {true, [](Caller& ana) { ana.send({.type = RTP_OPUS, .ssrc = ana.audio}); }, 4002, "without op 5"},
      {true, [](Caller& ana) { ana.udp.send(std::string(40, '\x80')); }, 4002, "doesn't open"},
      {true,
       [](Caller& ana) {
         // Sealed once and sent twice, so both datagrams carry the same counter. Sealing twice
         // would take two counters and break no rule.
         const std::string sealed = ana.cipher->seal({.type = RTP_H264, .ssrc = ana.video}).value();
         for (int i = 0; i < 2; ++i) ana.udp.send(sealed);
       },
       4002, "counter twice"},
      {true,
       [](Caller& ana) {
         // Reports the arrival of transport sequence 5000, which the server never sent to this
         // client.
         video::TransportFeedback arrivals;
         arrivals.record_arrival(5000, {});
         ana.send_rtcp(arrivals.build_feedback(ana.audio, {}).value());
       },
       4002, "never reached it"},
  };
  run([](VoiceServer& server) -> Task<> {
    for (const auto& one : CASES) {
      Caller ana(server, 1);
      co_await (one.has_joined ? ana.join() : ana.open());
      one.misstep(ana);
      // Whatever the server said before it closed is skipped.
      const json::Value code = co_await ana.close_code();
      CHECK(code.integer() == one.code);
      CHECK_MESSAGE(server.complaints().back().contains(one.complaint), server.complaints().back());
    }
    // Exactly one complaint for each case: a misstep reported twice, or a complaint about the
    // handshake itself, would show here.
    CHECK(server.complaints().size() == std::size(CASES));
  });
}

TEST_CASE("voice server: a cut socket resumes with what it missed, a closed one has left") {
  run([](VoiceServer& server) -> Task<> {
    Caller ana(server, 1), ben(server, 2);
    co_await ana.join();
    // Ana is cut before Ben joins, so his arrival is something she can learn only through the
    // resume.
    server.cut(1);
    co_await ben.join();
    server.delay_signals(1, 20ms);
    co_await ana.open();
    ana.say(signaling::build_resume(ana.login, ana.last_sequence));
    const json::Value arrival = co_await ana.hear(11);
    CHECK(arrival["user_ids"] == json::list({"2"}));
    // Op 9 has to follow the missed messages. Had it come first, `hear(11)` would have swallowed
    // it and this wait would run into the time limit.
    co_await ana.hear(9);

    ben.socket->close(1000);
    co_await ben.close_code();
    const json::Value departure = co_await ana.hear(13);
    CHECK(departure["user_id"].text() == "2");
    // Closing with 1000 ended Ben's session, unlike the cut above, so the same login and sequence
    // are now refused with 4006.
    co_await ben.open();
    ben.say(signaling::build_resume(ben.login, ben.last_sequence));
    const json::Value refusal = co_await ben.close_code();
    CHECK(refusal.integer() == 4006);

    server.dismiss(SERVER, 1);
    const json::Value dismissal = co_await ana.close_code();
    CHECK(dismissal.integer() == 4014);
    // Neither the refused resume nor the dismissal counts as a client's mistake.
    CHECK(server.complaints().empty());
  });
}

TEST_CASE("voice server: media goes through the weather to the others, feedback and reports come back") {
  run([](VoiceServer& server) -> Task<> {
    Caller ana(server, 1), ben(server, 2);
    server.set_weather(1, VoiceServer::Up, {.loss = 0.25, .delay = 5ms, .remb = 1 << 20});
    co_await ana.join();
    co_await ben.join();
    constexpr uint16_t PACKETS = 100;
    // Sent in one burst. Which of them get lost depends on the seed, not on timing.
    for (uint16_t i = 0; i < PACKETS; ++i)
      ana.send({.type = RTP_H264, .sequence = i, .timestamp = 90, .ssrc = ana.video, .payload = "picture"});
    const Rtp first = co_await ben.media();
    CHECK(first.payload == "picture");
    // Ana set no transport sequence; the server numbers what it passes on.
    CHECK(first.transport_sequence);

    ben.send_rtcp(video::build_picture_loss(ben.audio, ana.video));
    // The request for a picture and the loss report may come in different compounds and in either
    // order, so the flags gather over several.
    bool was_asked = false, was_told = false;
    while (!was_asked || !was_told) {
      const auto heard = co_await ana.feedback(ana.video);
      was_asked |= heard.picture_loss;
      was_told |= heard.fraction_lost > 20 && heard.remb_bitrate == 1 << 20;
    }
    // Every packet is counted once, as forwarded or as lost.
    CHECK(server.counts().forwarded + server.counts().lost == PACKETS);
    // Twenty copies, of which the test needs only one to get through.
    for (int i = 0; i < 20; ++i) ana.send_rtcp(video::build_sender_report({.ssrc = ana.video, .rtp = 90}, PACKETS, 0));
    const auto report = (co_await ben.feedback(0)).sender_reports.at(0);
    CHECK(report.ssrc == ana.video);
    CHECK(report.rtp == 90);
    CHECK(server.complaints().empty());
  });
}

}
