/*
 * Drives the sound of a call from the session's ticks. A tick follows the settings, takes a
 * captured block, meters and sends it, then mixes what the others sent, hands the result to the
 * worker and reports who began or stopped speaking. Between ticks packet() fills the mixer, while
 * the worker's thread fills one ring and empties the other. Settings and stalls come first in a
 * tick, because they decide whether captured sound may be used at all.
 */
#include "voice/audio/voice_track.h"

#include <algorithm>

#include "voice/audio/worker.h"

namespace voice {
namespace {

using namespace std::chrono_literals;

constexpr auto CATCH_UP_TICK = 5ms, LATE_TICK = 30ms, STALL = 300ms;
constexpr auto HEALTH_PERIOD = 30s;
constexpr size_t MOST_WAITING_BLOCKS = 3;

}

VoiceTrack::VoiceTrack(audio::Worker& worker, std::function<CallSettings()> settings, UserId own,
                       AddStreams add_streams)
    : worker_(worker),
      health_(worker.shared.health),
      current_settings_(std::move(settings)),
      own_(own),
      add_streams_(std::move(add_streams)),
      mixer_(health_) {}

VoiceTrack::~VoiceTrack() {
  audio::report(health_, "end of call");
}

void VoiceTrack::flow(Line&, Flow flow, Time) {
  flow_ = flow;
  follow_settings();  // first, so that nothing of a muted user is captured
  worker_.set_alone(flow == Flow::Alone);
  worker_.set_active(flow != Flow::Stopped);
  if (flows()) return;
  // Without this the pause itself would count as a stall on the first tick after it.
  last_tick_.reset();
  mixer_.flush();
  worker_.shared.captured.clear();
  sender_.forget_announcement();
}

void VoiceTrack::peer(Line& line, const Peer& peer, Time) {
  if (peer.has_left) return mixer_.remove_user(peer.user);
  if (peer.user == own_ || peer.audio_ssrc == 0) return;
  if (const auto added = mixer_.add_source(peer.user, peer.audio_ssrc); !added) line.end(added.error().text);
}

void VoiceTrack::packet(Line& line, const Rtp& packet, Time) {
  if (packet.type != RTP_OPUS || !flows() || settings_.self_deaf) return;
  const auto user = mixer_.user_of(packet.ssrc);
  // Decryption needs the sender's id, so a packet whose SSRC peer() hasn't added yet is dropped.
  if (!user) return;
  auto opus = line.decrypt(*user, Media::Audio, packet.payload);
  if (!opus) return;  // concealed like a lost one
  ++health_.packets_received;
  mixer_.queue_packet(packet.ssrc, packet.sequence, std::move(*opus));
}

void VoiceTrack::tick(Line& line, Time now) {
  report_health(now);
  follow_settings();
  const bool is_stalled = has_stalled(now);

  // Being alone counts as heard: the user is still shown speaking, though send() lets nothing out.
  const bool is_heard = flow_ != Flow::Stopped && !settings_.self_mute && !settings_.self_deaf && !is_stalled;
  const auto own = take_own_block(is_heard);
  meter(own, is_heard, now);
  if (const auto sent = send(line, own); !sent) return line.end(sent.error().text);

  play(is_stalled);
  report_speaking(line, now);
}

void VoiceTrack::follow_settings() {
  settings_ = current_settings_();
  worker_.set_muted(settings_.self_mute || settings_.self_deaf, settings_.self_deaf);
}

void VoiceTrack::report_health(Time now) {
  // The first call only sets the deadline, so the first report covers a full period.
  if (next_health_report_ && now < *next_health_report_) return;
  if (next_health_report_) audio::report(health_, "30 s");
  next_health_report_ = now + HEALTH_PERIOD;
}

bool VoiceTrack::has_stalled(Time now) {
  if (!flows()) return false;
  // With no earlier tick the gap is taken as exactly one TICK, which is neither late nor early.
  const auto gap = now - std::exchange(last_tick_, now).value_or(now - TICK);
  if (gap >= STALL)
    ++health_.stalls;
  else if (gap >= LATE_TICK)
    ++health_.late_ticks;
  else if (gap < CATCH_UP_TICK)
    ++health_.catch_up_ticks;
  const int64_t worst = health_.worst_tick_delay_ms;
  // The old worst is the lower bound, so the value can only grow: a gap of 350 ms gives 330, and
  // an early tick, whose difference is negative, changes nothing.
  health_.worst_tick_delay_ms = uint32_t(std::clamp<int64_t>((gap - TICK) / 1ms, worst, UINT32_MAX));
  return gap >= STALL;
}

// Speech starts one tick after its first block. The microphone has a clock of its own, and with a block in reserve a
// late one makes no gap.
std::optional<Block> VoiceTrack::take_own_block(bool is_heard) {
  audio::BlockRing& captured = worker_.shared.captured;
  if (!is_heard) captured.clear();
  // Alone, a block is only metered, so the newest will do and no reserve is kept.
  if (flow_ == Flow::Alone)
    while (captured.size() > 1) captured.pop();
  // The first tick that finds a block only remembers it; the next one takes it while a second has
  // normally arrived. After a tick with an empty ring the reserve is built anew.
  const bool has_waited = std::exchange(had_own_block_, flows() && captured.size() > 0);
  return has_waited || flow_ == Flow::Alone ? captured.pop() : std::nullopt;
}

void VoiceTrack::meter(const std::optional<Block>& own, bool is_heard, Time now) {
  const Controls& controls = worker_.controls;
  // A loud block keeps the user shown for the hangover, a quiet one lets that run out, and muting
  // ends it at once.
  if (own &&
      audio::level_db(*own) > audio::speaking_threshold_db(controls.transmit, controls.audio().gate_threshold_db))
    speaks_until_ = now + audio::HANGOVER_BLOCKS * TICK;
  else if (!is_heard)
    speaks_until_ = now;
}

Result<void> VoiceTrack::send(Line& line, const std::optional<Block>& own) {
  if (const auto set = sender_.set_bitrate(settings_.bitrate); !set) return set;
  if (!flows() || !own) {
    flows() ? sender_.send_nothing(line) : sender_.skip();
    return {};
  }
  const auto sent = sender_.send(line, *own);
  // A microphone whose clock is faster than ours would build up delay.
  audio::BlockRing& captured = worker_.shared.captured;
  // With four still waiting, a second block goes out in the same tick and leaves three.
  return sent && captured.size() > MOST_WAITING_BLOCKS ? sender_.send(line, *captured.pop()) : sent;
}

void VoiceTrack::play(bool is_stalled) {
  const bool plays = flows() && !settings_.self_deaf;
  if (!plays || is_stalled) mixer_.flush();
  std::optional<Block> block = mixer_.mix(settings_.percent);
  // The block may be empty here, and the callback may fill it: that is how a stream is heard while
  // nobody speaks.
  if (add_streams_) add_streams_(block, plays, is_stalled);
  if (plays && block && !worker_.play(*block)) ++health_.playback_frames_dropped;
}

void VoiceTrack::report_speaking(Line& line, Time now) {
  std::vector<UserId> speaking = mixer_.speaking();
  if (now < speaks_until_) speaking.insert(speaking.begin(), own_);
  // Ends are reported before beginnings, each only when it differs from the last report.
  for (const UserId user : speaking_)
    if (!std::ranges::count(speaking, user)) line.report(Speaking{user, false});
  for (const UserId user : speaking)
    if (!std::ranges::count(speaking_, user)) line.report(Speaking{user, true});
  speaking_ = std::move(speaking);
}

}
