/*
 * Drives a connection against a scripted server, with a clock that moves only when a test moves
 * it, so waits of a minute cost no real time. A test brings the connection to some step, lets the
 * server speak or fall silent, runs the clock on, and then reads what was sent, what the client
 * and the track were told, and the words of the end. set_up() goes the whole way to the session
 * description, while hello(), ready() and describe() are its single steps, for tests that stop or
 * go wrong in between. An empty ended() means that the connection still lives.
 */
#include <algorithm>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "voice/testing/scripted_connection.h"
#include "voice/video/rtp/rtcp.h"

using namespace voice;
using namespace std::chrono_literals;
using Script = testing::ScriptedConnection;

namespace {

// Laid over the scripted session description, this makes the server choose no end-to-end
// encryption.
constexpr const char* PLAIN = R"({"dave_protocol_version": 0})";

// A connection whose media already flow: without group keys to wait for, one tick after the
// description is enough. The true makes it a server of the user's own choice; on another server
// PLAIN would end the connection.
struct PlainCall : Script {
  explicit PlainCall(Role role = Role::Call) : Script(role, true) {
    set_up(PLAIN);
    run(TICK);
  }

  // Stops at Hello, before the server confirms the resume with op 9, so that a test can look at
  // the state between the two.
  void reopen() {
    connection->socket_opened(now);
    hello();
  }
};

}

TEST_CASE("connection: a call says these words, in this order, on its way to the keys") {
  Script call;
  call.set_up();
  call.run(TICK);

  // Identification, choice of protocol, the two announcements, the key package and the first
  // heartbeat.
  REQUIRE(call.signals.size() == 6);
  CHECK(call.signals[0].bytes ==
        R"({"d":{"max_dave_protocol_version":1,"server_id":"501","session_id":"session","streams":[{"quality":100,)"
        R"("rid":"100","type":"video"}],"token":"token","user_id":"1","video":true},"op":0})");
  // Address and port are those that the discovery answer gave, so this cannot be said before
  // discovery is over.
  CHECK(call.signals[1].bytes ==
        R"({"d":{"codecs":[{"name":"opus","payload_type":120,"priority":1000,"type":"audio"},{"decode":true,)"
        R"("encode":true,"name":"H264","payload_type":101,"priority":1000,"rtx_payload_type":102,"type":"video"}],)"
        R"("data":{"address":"203.0.113.7","mode":"aead_xchacha20_poly1305_rtpsize","port":40000},"protocol":"udp"},)"
        R"("op":1})");
  CHECK(call.signals[2].bytes == R"({"d":{"delay":0,"speaking":0,"ssrc":11},"op":5})");
  CHECK(call.signals[3].bytes == R"({"d":{"audio_ssrc":11,"rtx_ssrc":0,"streams":[],"video_ssrc":0},"op":12})");
  CHECK(call.said_binary(26).size() == 1);
  // No message has borne a sequence number yet, so seq_ack is still at its initial -1.
  CHECK(call.signals[5].bytes == R"({"d":{"seq_ack":-1,"t":1},"op":3})");
  // The length field 0x46 is 70 and counts what follows it: 4 bytes of SSRC, here 11, and 66 zero
  // bytes, which makes 74 in all. The sizes are passed explicitly because the literals contain
  // zero bytes, at which a plain conversion would stop.
  CHECK(call.datagrams == std::vector{std::string("\0\1\0\x46\0\0\0\x0B", 8) + std::string(66, 0),
                                      std::string("\x13\x37\xCA\xFE\1\0\0\0", 8)});
  CHECK(call.told() == "connecting, discovering, securing");
  // The flow was stopped from the start and there are no keys yet, so the track has no change to
  // hear of.
  CHECK(call.track->flows.empty());
}

TEST_CASE("connection: only a server of the user's choice may go without encryption, and the client is told") {
  PlainCall call;
  CHECK(call.told() == "connecting, discovering, securing, connected in the clear");
  CHECK(call.said_binary(26).empty());
  // Only the frame stays as it is. The packet that carries it is still sealed with the transport
  // key.
  CHECK(call.connection->encrypt(Media::Audio, "hello").value() == "hello");

  Script service;
  service.set_up(PLAIN);
  CHECK(service.ended() == "Required DAVE version 1 encryption was not negotiated");
  // After the refusal no frame may come back, least of all unencrypted.
  CHECK_FALSE(service.connection->encrypt(Media::Audio, "hello"));
}

TEST_CASE("connection: what a server does wrong ends it, with the words for its role") {
  // Each act is tried on both a call and a sent stream. Empty words mean that this role must
  // survive it.
  struct Case {
    void (*act)(Script&);
    std::string call, stream;
  };
  // Several values lie just past a limit: 4294967296 is 2^32, one more than an SSRC can hold, and
  // 65536 is one more than a port or a transition id can. Transition 7 was never prepared, which
  // harms neither role. Acts with words for one role only show where the roles differ, such as the
  // second Hello, which a stream accepts.
  const Case cases[]{
      {[](Script& s) { s.connection->receive_signal({"{"}, s.now); }, "Invalid voice JSON", "Invalid stream JSON"},
      {[](Script& s) { s.say(-1, "{}"); }, "Malformed voice signaling field", "Malformed voice signaling field"},
      {[](Script& s) { s.say(8, R"({"heartbeat_interval": 99.5})"); }, "Invalid voice heartbeat interval",
       "Invalid stream heartbeat"},
      {[](Script& s) { s.hello(), s.hello(); }, "Invalid voice heartbeat negotiation", ""},
      {[](Script& s) { s.ready(R"({"ssrc": 4294967296})"); }, "Invalid voice SSRC", "Invalid stream SSRC"},
      {[](Script& s) { s.ready(R"({"streams": []})"); }, "", "Discord did not assign a stream SSRC"},
      {[](Script& s) { s.ready(R"({"streams": [{"ssrc": 11}]})"); }, "", "Invalid stream video SSRC assignment"},
      {[](Script& s) { s.ready(R"({"ip": "10.0.0.5"})"); }, "Voice server advertised a nonpublic address",
       "Stream server advertised a nonpublic address"},
      {[](Script& s) { s.ready(R"({"ip": "example.com"})"); }, "Invalid voice server address",
       "Invalid stream server address"},
      {[](Script& s) { s.ready(R"({"port": 65536})"); }, "Invalid voice server port", "Invalid stream server port"},
      {[](Script& s) { s.ready(R"({"modes": []})"); }, "Required voice transport encryption is unavailable",
       "Required stream transport encryption is unavailable"},
      {[](Script& s) { s.ready(), s.ready(); }, "Unexpected voice transport replacement; rejoin the call",
       "Unexpected stream transport replacement"},
      {[](Script& s) { s.ready(), s.describe(); }, "Unexpected voice session description",
       "Unexpected stream session description"},
      {[](Script& s) { s.set_up(R"({"secret_key": [1, 2]})"); }, "Invalid voice transport key",
       "Invalid stream transport key"},
      {[](Script& s) { s.set_up(R"({"video_codec": "VP8"})"); }, "", "Discord selected an unavailable stream codec"},
      {[](Script& s) { s.say(14, "{}"); }, "", "Stream codec update preceded session description"},
      {[](Script& s) { s.say(9, "{}"); }, "Unexpected voice resumption", ""},
      {[](Script& s) { s.say(11, R"({"user_ids": [2]})"); }, "Malformed voice participant",
       "Malformed stream participant"},
      {[](Script& s) { s.say(13, R"({"user_id": "1"})"); }, "Discord removed this device from the call",
       "Discord removed this device from the call"},
      {[](Script& s) { s.say(21, R"({"protocol_version": 0, "transition_id": 1})"); },
       "Discord requested a voice encryption downgrade; call stopped",
       "Discord requested a stream encryption downgrade"},
      {[](Script& s) { s.say(22, R"({"transition_id": 65536})"); }, "Invalid voice transition",
       "Invalid voice transition"},
      {[](Script& s) { s.say(22, R"({"transition_id": 7})"); }, "", ""},
      {[](Script& s) { s.say_binary(25, "x"); }, "DAVE external sender validation failed",
       "Stream DAVE external sender validation failed"},
      {[](Script& s) { s.say_binary(26, ""); }, "Unsupported DAVE opcode; call stopped",
       "Unsupported stream DAVE opcode"},
      {[](Script& s) { s.say_binary(29, "x"); }, "Truncated DAVE transition", "Truncated stream DAVE transition"},
      {[](Script& s) { s.connection->socket_closed(4014); }, "Discord disconnected this device from the call",
       "Discord stream connection closed"},
      {[](Script& s) { s.connection->socket_closed({}); }, "Voice socket failed; rejoin the call",
       "Discord stream connection lost"},
  };
  for (const Case& wrong : cases) {
    // New connections for each case, since the first failure ends a connection for good and would
    // hide what comes after.
    Script call, stream(Role::Stream);
    wrong.act(call);
    wrong.act(stream);
    CHECK(call.ended() == wrong.call);
    CHECK(stream.ended() == wrong.stream);
  }
}

TEST_CASE("connection: its end says whether another try can help") {
  struct Case {
    Role role;
    void (*act)(Script&);
    Failure::Kind kind;
  };
  // The 91 s are one more than the patience of 90 s. Op 21 comes without a transition id and still
  // ends as NotEncrypted, because the version is checked before the id is read.
  const Case cases[]{
      {Role::Call, [](Script& s) { s.connection->socket_closed(4006); }, Failure::Passing},
      {Role::Call, [](Script& s) { s.run(91s); }, Failure::Passing},
      {Role::Call, [](Script& s) { s.connection->socket_closed(4004); }, Failure::Final},
      {Role::Call, [](Script& s) { s.ready(R"({"modes": []})"); }, Failure::Final},
      {Role::Call, [](Script& s) { s.say(24, R"({"protocol_version": 2, "epoch": 1})"); }, Failure::Final},
      {Role::Call, [](Script& s) { s.set_up(PLAIN); }, Failure::NotEncrypted},
      {Role::Call, [](Script& s) { s.say(21, R"({"protocol_version": 0})"); }, Failure::NotEncrypted},
      {Role::Call, [](Script& s) { s.connection->socket_closed(4021); }, Failure::SentAway},
      {Role::Call, [](Script& s) { s.connection->socket_closed(4022); }, Failure::SentAway},
      {Role::Watch, [](Script& s) { s.connection->socket_closed(4014); }, Failure::SentAway},
      {Role::Watch, [](Script& s) { s.connection->socket_closed(4022); }, Failure::SentAway},
      {Role::Stream, [](Script& s) { s.connection->socket_closed(4014); }, Failure::SentAway},
      {Role::Watch, [](Script& s) { s.connection->socket_closed(4006); }, Failure::Passing},
  };
  for (const auto& [role, act, kind] : cases) {
    Script script(role);
    act(script);
    INFO(script.ended());
    // If the act did not end the connection, value() throws and the test fails here too.
    CHECK(script.connection->ended().value().kind == kind);
  }
}

TEST_CASE("connection: a server that stops halfway is given up, with the step that it left out") {
  struct Case {
    void (*act)(Script&);
    std::chrono::seconds patience;
    std::string why;
  };
  // The words name the first step still missing. Discovery has a limit of its own, 8 s, far sooner
  // than the 90 s for the way to the media, and a resume gets 30 s.
  const Case cases[]{
      {[](Script&) {}, 90s, "Discord voice Hello timed out; rejoin the call"},
      {[](Script& s) { s.hello(); }, 90s, "Discord voice Ready timed out; rejoin the call"},
      {[](Script& s) { s.ready(); }, 8s, "Discord voice UDP discovery timed out; check the network firewall"},
      {[](Script& s) { s.hello(), s.ready(), s.answer_discovery(); }, 90s,
       "Discord voice protocol selection timed out; no transport key was received"},
      {[](Script& s) { s.set_up(); }, 90s,
       "Discord DAVE group negotiation timed out; no accepted commit or welcome was received"},
      {[](Script& s) { s.set_up(), s.connection->socket_closed({}), s.connection->socket_opened(s.now); }, 30s,
       "Discord voice resume acknowledgement timed out; rejoin the call"},
  };
  for (const Case& halt : cases) {
    Script call;
    halt.act(call);
    // Both sides of the limit are tested: one tick before it the connection must live, and with
    // that tick it must be over. For discovery this means alive at 8 s less a tick and ended at 8
    // s.
    call.run(halt.patience - TICK);
    CHECK(call.ended() == "");
    call.run(TICK);
    CHECK(call.ended() == halt.why);
  }
}

TEST_CASE("connection: a room of 128 can be entered, with all that is told of each, and the 129th is too many") {
  Script crowd;
  crowd.set_up();
  // User 1 is this device itself, so the 128 include it, and it takes only 127 others to fill the
  // room.
  for (int user = 1; user <= 128; ++user) {
    crowd.say(11, fmt::format(R"({{"user_ids": ["{}"]}})", user));
    // One payload serves four opcodes. For op 12 it has neither an audio SSRC nor streams, and
    // that must pass as well. Doubled braces are how fmt writes a single one.
    for (const int op : {5, 12, 18, 20}) crowd.say(op, fmt::format(R"({{"user_id": "{0}", "ssrc": {0}}})", user));
  }
  CHECK(crowd.ended() == "");
  crowd.say(11, R"({"user_ids": ["129"]})");
  CHECK(crowd.ended() == "Voice channel exceeds the participant limit");
}

TEST_CASE("connection: one missed heartbeat is forgiven; after two a call resumes and a stream ends") {
  PlainCall call, stream(Role::Watch);
  for (PlainCall* silent : {&call, &stream}) {
    silent->answers_heartbeats = false;
    silent->run(10s);
    const size_t events = silent->events.size();
    silent->say(6, R"({"t": 2})");  // late: it counts, but measures nothing
    // A measured answer would have added a Ping, so an unchanged number of events shows that none
    // was reported.
    CHECK(silent->events.size() == events);
    silent->run(14s);
    // 24 s after the answers stopped, both roles have sent five heartbeats and still use their
    // first socket. The next second takes both over the limit.
    CHECK(silent->said(3).size() == 5);
    CHECK(silent->sockets_wanted == 1);
    silent->run(1s);
  }
  // The second socket is the one the call wants for its resume. It has not ended, whereas the
  // watched stream does not try.
  CHECK(call.sockets_wanted == 2);
  CHECK(call.ended() == "");
  CHECK(stream.ended() == "Discord stream heartbeat was not acknowledged");
}

TEST_CASE("connection: a resume names the last message, stops the media meanwhile, and loses no word of a track") {
  PlainCall call;
  // Opcode 99 is handled by nobody, so only its seq can matter. The 12.0 that follows is no
  // integer and must not replace the 7.
  call.connection->receive_signal({R"({"op": 99, "seq": 7})"}, call.now);
  call.connection->receive_signal({R"({"op": 99, "seq": 12.0})"}, call.now);
  call.connection->socket_closed(4015);
  // Cleared so that the first signal after the reopening is the resume itself.
  call.signals.clear();
  // Said while there is no socket, so nothing goes out yet. It is kept and follows the resume, as
  // the one op 12 below shows.
  call.connection->say_video({});
  CHECK(call.signals.empty());

  call.reopen();
  CHECK(call.signals.at(0).bytes ==
        R"({"d":{"seq_ack":7,"server_id":"501","session_id":"session","token":"token"},"op":7})");
  CHECK(call.said(12).size() == 1);
  // A new socket alone does not bring the media back: the flow stays stopped until op 9.
  CHECK(call.track->flows == std::vector{Flow::Flowing, Flow::Stopped});
  call.say(9, "null");
  CHECK(call.said(12).size() == 2);  // the server may have missed the first
  // A minute is longer than the 30 s that a resume may take, so this also shows that its deadline
  // no longer counts once media flow.
  call.run(60s);
  CHECK(call.track->flows.back() == Flow::Flowing);
  CHECK(call.told() == "connecting, discovering, securing, connected in the clear, resuming, securing, resumed");
  CHECK(call.ended() == "");
}

TEST_CASE("connection: a resume repeats a key package, unless a later heartbeat was answered") {
  // With no time between the key package and the cut, no later heartbeat was answered, and the
  // package is sent twice. After one tick a later heartbeat has been answered, and once is enough.
  for (const auto& [wait, packages] : {std::pair{0ms, 2}, {TICK, 1}}) {
    Script call;
    call.set_up();
    call.run(wait);
    call.connection->socket_closed({});
    call.connection->socket_opened(call.now);
    // The expected list repeats the first package, so the second must equal it byte for byte: a
    // resume sends the same package and does not make a new one.
    CHECK(call.said_binary(26) == std::vector(packages, call.said_binary(26).at(0)));
  }
}

TEST_CASE("connection: the third resume in a row is not tried") {
  PlainCall call;
  // Op 9 follows without any time passing, so no heartbeat is answered in between. The count
  // therefore grows although each of these resumes succeeds.
  const auto drop_and_resume = [&] {
    call.connection->socket_closed(1001);
    call.reopen();
    call.say(9, "null");
  };
  drop_and_resume();
  drop_and_resume();
  call.run(TICK);  // a heartbeat is answered
  drop_and_resume();
  // This is the second in a row since the heartbeat and the fourth in all, so only the count since
  // the last answer can be what decides.
  drop_and_resume();
  CHECK(call.ended() == "");
  drop_and_resume();
  CHECK(call.ended() == "Discord voice connection closed; rejoin the call");
}

TEST_CASE("connection: sending may fail for 10 s, and one success starts them anew") {
  PlainCall call;
  // Tries to send every 100 ms for the given span, so a failure or a success is noticed within
  // that time.
  const auto send_for = [&](Time::duration span) {
    for (const Time until = call.now + span; call.now < until; call.run(100ms))
      call.connection->send({.type = RTP_OPUS}, "Voice UDP send failed");
  };
  // Down for 9.9 s, up for 0.1 s, down for 9.9 s again: 19.8 s of failures in all, but never 10 s
  // in a row. The network stays down after the loop, so the 200 ms below make it 10.1 s in a row.
  for (const bool is_down : {true, false, true}) {
    call.is_network_down = is_down;
    send_for(is_down ? 9900ms : 100ms);
  }
  CHECK(call.ended() == "");
  send_for(200ms);
  CHECK(call.ended().starts_with("Voice UDP"));
}

TEST_CASE("connection: a way on which no answers come any more ends the call, after a resume soon") {
  // The two have separate clocks: running one does not age the other.
  PlainCall call, moved;
  call.run(1min);
  call.answers_keepalives = moved.answers_keepalives = false;
  // The last answer came before this, so 19 s of silence are still borne and 27 s are not.
  call.run(19s);
  CHECK(call.ended() == "");
  call.run(8s);
  CHECK(call.ended() == "Voice UDP keepalive failed");

  moved.connection->socket_closed({});
  moved.run(25s);
  moved.reopen();
  // The resume sets a new limit of 5 s for an answer. After 25 s of silence the call thus lives 4
  // s more, which makes 29 s, but not 6 s.
  moved.say(9, "null");
  moved.run(4s);
  CHECK(moved.ended() == "");
  moved.run(2s);
  CHECK(moved.ended() == "Voice UDP keepalive failed");
}

TEST_CASE("connection: tracks get what opens with the key, and who is told of early is known later") {
  Script call;
  call.set_up();
  // The stranger seals with another key, so its packet must not reach the track. It must not end
  // the call either.
  transport::Cipher server(Script::KEY, 1u << 31), stranger({9});
  const Rtp packet{.type = RTP_OPUS, .ssrc = 21, .payload = "sound"};
  const std::string report("\x80\xC9\0\1\0\0\0\1", 8);
  for (const auto& datagram : {stranger.seal(packet), server.seal(packet), server.seal_rtcp(report)})
    call.connection->receive_datagram(*datagram, call.now);
  CHECK(call.track->packets == std::vector{packet});
  CHECK(call.track->compounds == std::vector{report});

  // The server names the SSRC of user 2 before it says that user 2 has joined, and the track must
  // get it all the same.
  call.say(5, R"({"user_id": "2", "ssrc": 21})");
  // Our own user 1 and the repeated 2 are left out, so the client hears of one join.
  call.say(11, R"({"user_ids": ["1", "2", "2"]})");
  call.say(13, R"({"user_id": "2"})");
  // One entry comes from op 5 and one from op 13. A join by itself tells the tracks nothing.
  REQUIRE(call.track->peers.size() == 2);
  CHECK(call.track->peers[0].audio_ssrc == 21);
  CHECK(call.track->peers[1].has_left);
  CHECK(call.told().ends_with("securing, +2, -2"));
}

TEST_CASE("connection: every five seconds it tells to which moment its newest timestamps belong") {
  PlainCall call;
  transport::Cipher server(Script::KEY);
  // Both SSRCs send at the same moment once a second, and their timestamps rise by 1 each time, so
  // a difference in timestamps is also a number of seconds.
  for (int second = 0; second < 9; ++second, call.run(1s))
    for (const uint32_t ssrc : {11, 12})
      call.connection->send({.type = RTP_OPUS, .timestamp = ssrc * 1000 + second, .ssrc = ssrc}, "");
  // The datagrams also hold media and keepalives, which do not open as RTCP and are passed over.
  std::vector<video::SenderReport> reports;
  for (const std::string& datagram : call.datagrams)
    if (const auto compound = server.open_rtcp(datagram))
      std::ranges::copy(video::read_rtcp_feedback(*compound)->sender_reports, std::back_inserter(reports));
  // Nine seconds hold two rounds of reports, with one for each SSRC in both.
  REQUIRE(reports.size() == 4);
  CHECK((reports[0].ssrc == 11 && reports[1].ssrc == 12));
  CHECK(reports[0].ntp == reports[1].ntp);
  // The upper 32 bits of an NTP time are whole seconds. Reports whose newest frames were sent 5 s
  // apart must therefore show 5 on both sides.
  CHECK(reports[2].rtp - reports[0].rtp == (reports[2].ntp - reports[0].ntp) >> 32);
}

TEST_CASE("connection: late ticks are made up for, but not those of a stall") {
  // Five ticks in 100 ms are one every 20 ms, and all are made up for. At that rate 400 ms would
  // hold 20, but a pause of that length counts as a stall and gives a single tick.
  for (const auto& [pause, ticks] : {std::pair{100ms, 5}, {400ms, 1}}) {
    PlainCall call;
    call.track->ticks = 0;
    // The clock is moved directly and not by run(), so the connection learns of the whole pause at
    // once.
    call.now += pause;
    while (call.connection->next_due() <= call.now) call.connection->advance(call.now);
    CHECK(call.track->ticks == ticks);
  }
}

TEST_CASE("connection: who still speaks at the end falls silent, and nothing follows the end") {
  PlainCall call;
  call.events.clear();
  // User 3 has fallen silent before the end, so only user 2 is left speaking. The second news of 2
  // is passed on, but it must not lead to a second silence at the end.
  for (const Speaking news : {Speaking{2, true}, {3, true}, {2, true}, {3, false}}) call.connection->report(news);
  call.status.close({});
  // Only the first close counts: "ended" is told once and without a failure, and the join reported
  // after it is not told.
  call.status.close(Failure{"again"});
  call.connection->report(UserJoined{4});
  CHECK(call.told() == "2 speaks, 3 speaks, 2 speaks, 3 is silent, 2 is silent, ended");
}
