/*
 * Drives one connection to a voice server: signals over a socket, and encrypted media in
 * datagrams. It doesn't wait for anything itself. Its owner passes in what has arrived and the
 * time, calls advance() when next_due() has come, and gets the answers through the wires, the
 * tracks and the status. What is said before the socket is open waits in a queue. The first
 * failure is stored in ended_, after which further events are ignored.
 */
#include "voice/session/connection.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/log.h"
#include "voice/transport/discovery.h"
#include "voice/video/rtp/rtcp.h"

namespace voice {

using namespace std::chrono_literals;
using signaling::Heartbeat;
using signaling::Wording;

namespace {

constexpr int MOST_RESUMES_IN_A_ROW = 2;
constexpr uint16_t SENT_AWAY = 4014, ALL_SENT_AWAY = 4022;  // close codes
constexpr auto ALONE_AFTER = 500ms;
constexpr auto REPORT_EVERY = 5s;
constexpr auto TICK_WHEN_ALONE = 100ms;  // then sound goes no further than to the user's own meter
constexpr auto STALL = 300ms;            // ticks that are later than this aren't made up for

void wipe(std::string& secret) {
  // Grown to its capacity first, which doesn't reallocate, so that remains of a longer text behind
  // the end are zeroed too.
  secret.resize(secret.capacity());
  explicit_bzero(secret.data(), secret.size());
}

// A stream is a room of its own on a server of its own.
uint64_t group_of(Role role, const Login& login) {
  return role == Role::Call ? login.channel : login.server - 1;
}

}

Connection::Connection(Setup setup, Wires& wires, CallStatus& status)
    : role_(setup.role),
      is_custom_server_(setup.is_custom_server),
      login_(std::move(setup.login)),
      wires_(wires),
      status_(status),
      path_(role_, wires),
      dave_(role_, login_.user, group_of(role_, login_), std::move(setup.signing_key),
            [this](signaling::Signal signal) { say(std::move(signal)); }),
      tracks_(std::move(setup.tracks)) {}

Connection::~Connection() {
  wipe(login_.token);
  wipe(login_.session_id);
  if (refused_datagrams_ + refused_frames_ > 0)
    log::info("talverno::voice", "voice: dropped {} malformed or forged datagrams and {} frames that didn't decrypt",
              refused_datagrams_, refused_frames_);
}

void Connection::start(Time now) {
  now_ = now;
  next_tick_ = now + TICK;
  // The group of a stream is its server less one. So 2 gives group 1, while 1 would give 0, and 0
  // would wrap around.
  if (role_ != Role::Call && login_.server < 2) return end("Unsupported Discord stream media-session identifier");
  report(Status{"connecting"});
  wires_.open_socket(false);
}

void Connection::socket_opened(Time now) {
  if (ended_) return;
  now_ = now;
  // Set before the first say(), which would otherwise only queue the signal.
  has_socket_ = true;
  deadline_ = now + (is_resuming_ ? PATIENCE_TO_RECOVER : PATIENCE_TO_JOIN);
  say(is_resuming_ ? signaling::build_resume(login_, seq_ack_) : signaling::build_identify(role_, login_));
  // These were sent on the old socket and are older than the unsent ones, so they go first. Both
  // lists are emptied before the loops, because say() puts binary signals back into unconfirmed_.
  for (Unconfirmed& doubtful : std::exchange(unconfirmed_, {})) say(std::move(doubtful.signal));
  for (signaling::Signal& signal : std::exchange(unsent_, {})) say(std::move(signal));
}

void Connection::socket_closed(std::optional<uint16_t> code) {
  if (ended_) return;
  if (role_ != Role::Call) {
    // Viewers are sent away when the streamer stops, and streamers when they are moved. Neither is a failure.
    const auto kind = code == SENT_AWAY || code == ALL_SENT_AWAY ? Failure::SentAway : Failure::Passing;
    return fail({code ? "Discord stream connection closed" : "Discord stream connection lost", kind});
  }
  // Without a close code the socket was lost, which is worth a resume. With one, the code decides.
  if (!code) return resume_or_end({"Voice socket failed; rejoin the call"});
  const Failure why = signaling::close_failure(*code);
  signaling::is_resumable_close(*code) ? resume_or_end(why) : fail(why);
}

void Connection::receive_signal(const signaling::Signal& signal, Time now) {
  if (ended_) return;
  now_ = now;
  end_on(take_signal(signal));
  // The signal may have changed the keys or the group, and the tracks must hear of it before they
  // send again.
  update_flow();
}

void Connection::receive_datagram(std::string_view datagram, Time now) {
  if (ended_) return;
  now_ = now;
  // Until the own address is known, datagrams are taken for replies to the discovery and go
  // nowhere else.
  if (path_.is_discovering()) {
    if (const auto address = path_.take_discovery_reply(datagram))
      say(signaling::build_select_protocol(role_, *address));
    return;
  }
  if (transport::is_keepalive_answer(datagram)) return path_.take_keepalive_answer(now);
  // Media that arrive before the transport key are dropped, and not counted as refused.
  if (!cipher_) return;

  if (const auto compound = cipher_->open_rtcp(datagram))
    for (const auto& track : tracks_) track->rtcp(*this, *compound, now);
  else if (const auto packet = cipher_->open(datagram))
    for (const auto& track : tracks_) track->packet(*this, *packet, now);
  else
    ++refused_datagrams_;
}

void Connection::advance(Time now) {
  if (ended_) return;
  now_ = now;
  if (now >= next_tick_) {
    // Counted from when the tick was due, not from now, so that small delays don't add up: a tick
    // due at 100 ms and run at 105 puts the next at 100 plus the interval. After a long stall the
    // rhythm starts anew from now.
    next_tick_ =
        (now - next_tick_ >= STALL - TICK ? now : next_tick_) + (flow_ == Flow::Alone ? TICK_WHEN_ALONE : TICK);
    tick();
  }
  for (const auto& track : tracks_)
    if (!ended_ && track->wake_at().value_or(Time::max()) <= now) track->wake(*this, now);
}

void Connection::wake(Time now) {
  if (ended_) return;
  now_ = now;
  for (const auto& track : tracks_) track->wake(*this, now);
}

Time Connection::next_due() {
  Time due = next_tick_;
  // A track without a time of its own leaves the earliest one as it is.
  for (const auto& track : tracks_) due = std::min(due, track->wake_at().value_or(due));
  return due;
}

void Connection::send(const Rtp& packet, const char* failure) {
  if (!cipher_) return end("Missing voice transport key");
  Sent& sent = sent_[packet.ssrc];
  // Packets of one picture share a timestamp, and the time of the first is kept, since sender
  // reports pair the two. The count covers a very first packet whose timestamp equals the initial
  // value.
  if (std::exchange(sent.timestamp, packet.timestamp) != packet.timestamp || sent.packets == 0) sent.at = now_;
  ++sent.packets;
  sent.bytes += packet.payload.size();
  send_sealed(cipher_->seal(packet), failure);
}

void Connection::send_rtcp(std::string_view compound, const char* failure) {
  // Without a key this does nothing, whereas send() ends the connection.
  if (cipher_) send_sealed(cipher_->seal_rtcp(compound), failure);
}

Result<std::string> Connection::encrypt(Media media, std::string_view frame) {
  return dave_.encrypt(media, frame);
}

Result<std::string> Connection::decrypt(UserId user, Media, std::string_view frame) {
  auto opened = dave_.decrypt(user, frame, now_);
  if (!opened) ++refused_frames_;
  return opened;
}

void Connection::say_speaking(uint8_t flags) {
  say(signaling::build_speaking(flags, ssrcs_.audio));
}

void Connection::say_video(std::optional<VideoFormat> format) {
  shown_video_ = format;
  say(signaling::build_video(ssrcs_, format));
}

void Connection::say_wants() {
  say(signaling::build_sink_wants());
}

void Connection::report(VoiceEvent event) {
  status_.report(std::move(event));
}

void Connection::end(std::string why) {
  fail(std::move(why));
}

void Connection::fail(Failure failure) {
  // Keeps the first failure, as later ones may only follow from it.
  if (!ended_) ended_ = std::move(failure);
}

void Connection::end_on(const Step& step) {
  if (!step) fail(step.error());
}

void Connection::say(signaling::Signal signal) {
  if (!has_socket_) return unsent_.push_back(std::move(signal));
  if (signal.is_binary) keep_until_confirmed(signal);
  wires_.send_signal(std::move(signal));
}

// A new commit replaces the one before, and a new key package replaces everything, since the secrets of the older ones
// are gone.
void Connection::keep_until_confirmed(const signaling::Signal& signal) {
  const auto is_commit = [](const signaling::Signal& sent) {
    return sent.bytes[0] == char(signaling::Op::CommitWelcome);
  };
  std::erase_if(unconfirmed_, [&](const Unconfirmed& older) { return !is_commit(signal) || is_commit(older.signal); });
  // The nonce dates the signal against the heartbeats.
  unconfirmed_.push_back({signal, heartbeat_.nonce()});
}

void Connection::send_sealed(const Result<std::string>& datagram, const char* failure) {
  if (!datagram) return end(datagram.error().text);
  if (!ended_) end_on(path_.send(*datagram, failure, now_));
}

// The path of the datagrams, the keys and the tracks outlast the socket.
void Connection::resume_or_end(Failure why) {
  // Only a call that already has its transport key can resume. After two resumes in a row, the
  // next loss ends it.
  if (role_ != Role::Call || !cipher_ || resumes_in_a_row_ == MOST_RESUMES_IN_A_ROW) return fail(std::move(why));
  log::info("talverno::voice", "voice: resuming after \"{}\"", why.text);
  report(Status{"resuming"});
  ++resumes_in_a_row_;
  is_resuming_ = true;
  // Without a socket, update_flow() sets no deadline. The time to recover is counted from
  // socket_opened().
  has_socket_ = false;
  deadline_.reset();
  heartbeat_.stop();
  path_.expect_answer(Time::max());
  // Now that is_resuming_ is set, this stops the flow for the tracks. The status is told here as
  // well, without waiting for a tick.
  update_flow();
  status_.follow(flow_);
  wires_.open_socket(true);
}

// Called at once, and not at the next tick: no track may rely on keys that are gone.
void Connection::update_flow() {
  if (dave_.key_holders() != told_key_holders_) report(KeyHolders{told_key_holders_ = dave_.key_holders()});
  // Without a transport key, or while resuming, nothing can flow, whatever the state of the group.
  const Flow flow = cipher_ && !is_resuming_ ? dave_.flow() : Flow::Stopped;
  // A call is still heard while new keys wait; a stream stops.
  if (flow != Flow::Stopped && (flow != Flow::Changing || role_ == Role::Call))
    deadline_.reset();
  else if (has_socket_ && !deadline_)
    deadline_ = now_ + PATIENCE_TO_RECOVER;

  if (ended_ || std::exchange(flow_, flow) == flow) return;
  // When alone, the next tick may be 100 ms away. It is brought forward, so that sound starts
  // without that gap.
  next_tick_ = std::min(next_tick_, now_ + TICK);
  for (const auto& track : tracks_) track->flow(*this, flow, now_);
}

void Connection::tick() {
  if (deadline_ && now_ >= *deadline_) return end(timeout_message());
  end_on(path_.tick(now_));
  beat();
  // Solitude is noticed no sooner than 500 ms after described_at_, and the tracks learn of it
  // before they tick below.
  if (cipher_ && !is_resuming_ && now_ - described_at_ >= ALONE_AFTER) {
    end_on(dave_.notice_solitude());
    update_flow();
  }
  // Each step above may have ended the connection.
  if (ended_) return;
  // The status follows only here, so a change that is undone between two ticks reaches the tracks
  // but not the client.
  status_.follow(flow_);
  for (const auto& track : tracks_) track->tick(*this, now_);
  report_on_sent();
}

void Connection::beat() {
  constexpr Wording UNANSWERED{"Discord voice heartbeat was not acknowledged; rejoin the call",
                               "Discord stream heartbeat was not acknowledged"};
  const Heartbeat::Due due = heartbeat_.advance(now_);
  if (due == Heartbeat::Due::Beat) say(signaling::build_heartbeat(heartbeat_.nonce(), seq_ack_));
  // An unanswered heartbeat is treated like a lost socket: a call may resume, while a stream ends.
  if (due == Heartbeat::Due::GiveUp) resume_or_end({UNANSWERED.of(role_)});
}

// Sound and pictures have timestamps of their own. Only these reports show the others which belong together.
void Connection::report_on_sent() {
  for (auto& [ssrc, sent] : sent_) {
    // Sources that have been quiet for more than 5 seconds are left out: if the last new timestamp
    // was sent at 12 s, no report goes out after 17 s.
    if (now_ < sent.next_report_at || now_ - sent.at > REPORT_EVERY) continue;
    sent.next_report_at = now_ + REPORT_EVERY;
    const std::chrono::duration<double> clock = sent.at.time_since_epoch();
    // The time is in fixed point with 32 bits of fraction, so 1.5 s becomes 0x1'8000'0000. All
    // sources are timed by the same clock, which is what makes them comparable.
    send_rtcp(
        video::build_sender_report({ssrc, uint64_t(clock.count() * 0x1p32), sent.timestamp}, sent.packets, sent.bytes),
        "Voice UDP send failed");
  }
}

// Asks in the order in which a connection is set up, so the first stage that isn't done gives the
// message. Another order would blame a later stage for an earlier one.
const char* Connection::timeout_message() const {
  if (is_resuming_) return "Discord voice resume acknowledgement timed out; rejoin the call";
  if (!heartbeat_.is_started()) return "Discord voice Hello timed out; rejoin the call";
  if (!path_.is_open()) return "Discord voice Ready timed out; rejoin the call";
  if (!cipher_) return "Discord voice protocol selection timed out; no transport key was received";
  return dave_.timeout_message();
}

}
