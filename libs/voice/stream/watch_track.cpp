/*
 * Takes the packets of a watched stream apart into sound and pictures, and brings both out on one
 * plan. Opus packets are decrypted and go to the audio receiver, and each tick moves at most one
 * finished block to the mix. Video comes back from the receiver through take(), gets a tag from
 * the sync and waits in the playout queue until wake() hands it to the decoder. Nothing is queued
 * or played unless the line is flowing. A picture that stands still makes mind_progress ask again.
 */
#include "voice/stream/watch_track.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "voice/video/rtp/rtcp.h"

namespace voice::stream {
namespace {

using namespace std::chrono_literals;

constexpr auto STALL = 80ms;
constexpr auto FROZEN_AFTER = 1s;

}

// The decoder gets the member slot_, since the parameter has been moved from by then. This relies
// on slot_ being declared before decoder_.
WatchTrack::WatchTrack(StreamMix::Input mix, std::shared_ptr<video::PictureSlot> slot, video::DecoderSetup setup)
    : mix_(std::move(mix)), slot_(std::move(slot)), decoder_(slot_, std::move(setup)) {}

WatchTrack::~WatchTrack() {
  if (dropped_sound_packets_ > 0)
    log::info("voice::stream", "watch: dropped {} packets of sound", dropped_sound_packets_);
}

void WatchTrack::flow(Line& line, Flow flow, Time now) {
  receiver_.flow(line, flow, now);
  is_flowing_ = flow == Flow::Flowing;
  if (is_flowing_) {
    // Makes the request due, so that mind_progress says the wants at once instead of up to five
    // seconds later.
    next_wants_at_ = now;
    mind_progress(line, now);
  } else {
    sound_.reset();
    playout_.clear();
  }
}

void WatchTrack::peer(Line& line, const Peer& peer, Time now) {
  receiver_.peer(line, peer, now);
  if (peer.has_left)
    sound_.remove_participant(peer.user);
  else if (const auto added = sound_.add_source(peer.user, peer.audio_ssrc); !added)
    line.end(added.error().text);
  // Comes after the receiver and the sound have taken in the announcement, because both are asked
  // here who owns what. A source that changed hands loses its plan too.
  sync_.keep_only([&](const StreamSync::Source& source) {
    return source.media == Media::Audio ? sound_.owner_of(source.ssrc) == source.user
                                        : receiver_.has_source(source.user, source.ssrc);
  });
}

void WatchTrack::packet(Line& line, const Rtp& packet, Time now) {
  receiver_.packet(line, packet, now);
  // Sound that arrives while the line isn't flowing is passed over without being counted as
  // dropped.
  if (packet.type == RTP_OPUS && is_flowing_ && !take_sound(line, packet, now)) ++dropped_sound_packets_;
}

void WatchTrack::rtcp(Line& line, std::string_view compound, Time now) {
  receiver_.rtcp(line, compound, now);
  if (const auto feedback = video::read_rtcp_feedback(compound))
    for (const video::SenderReport& report : feedback->sender_reports) sync_.on_sender_report(report, now);
}

void WatchTrack::tick(Line& line, Time now) {
  // After a gap of 80 ms between ticks the sound starts afresh. The time is stored even while
  // nothing flows, so a pause of the line isn't taken for a gap.
  if (now - std::exchange(last_tick_at_, now) >= STALL) sound_.reset();
  // Stands before the return below, so that frames discarded before a pause are still counted
  // during it.
  slot_->counters().dropped_frames += playout_.take_discarded();
  if (!is_flowing_) return;
  if (auto block = sound_.next_block(now)) mix_.push(std::move(*block));
  mind_progress(line, now);
  receiver_.tick(line, now);
}

std::optional<Time> WatchTrack::wake_at() {
  return playout_.ready_at(last_tick_at_, lead());
}

void WatchTrack::wake(Line&, Time now) {
  // Several frames may be due at once. An empty queue gives Time::max(), which ends the loop.
  while (wake_at().value_or(Time::max()) <= now) {
    const bool is_too_late = playout_.is_too_late(now);
    video::Frame frame = playout_.take_first();
    // Copied because the frame may be moved into the decoder before the user is needed again.
    const UserId user = frame.user;
    if (!is_too_late && receiver_.has_source(user, frame.ssrc) && decoder_.submit(std::move(frame), now)) continue;
    // The frames queued behind may build on the lost one, so they go as well, and a key frame is
    // requested to start again from.
    ++slot_->counters().dropped_frames;
    playout_.clear();
    receiver_.want_key_frame(user);
  }
}

bool WatchTrack::take(video::Frame frame, Time now) {
  if (!is_flowing_) return false;
  if (frame.is_key) last_key_frame_at_ = now;
  // The tag is made before the frame is moved, as the plan reads its fields.
  PresentationTag tag = sync_.plan({frame.user, frame.ssrc, Media::Video}, frame.timestamp, now);
  return playout_.push_frame(std::move(frame), std::move(tag), now);
}

std::vector<UserId> WatchTrack::take_key_frame_wishes() {
  const auto user = decoder_.take_key_frame_wish();
  return user ? std::vector{*user} : std::vector<UserId>{};
}

// What is dropped here is concealed like a lost packet.
bool WatchTrack::take_sound(Line& line, const Rtp& packet, Time now) {
  // The owner's id is needed to decrypt, so a packet from an unannounced SSRC ends here.
  const auto owner = sound_.owner_of(packet.ssrc);
  if (!owner) return false;
  auto clear = line.decrypt(*owner, Media::Audio, packet.payload);
  if (!clear) return false;
  return sound_.push_packet(
      {.sequence = packet.sequence, .timestamp = packet.timestamp, .ssrc = packet.ssrc, .payload = std::move(*clear)},
      now);
}

// How early a frame goes to the decoder, before it is to be shown.
Time::duration WatchTrack::lead() const {
  // A latency of 2 ms gives 5 and is raised to 8, one of 20 gives 23, and one of 200 is cut to
  // 100.
  return std::clamp<Time::duration>(decoder_.latency() + 3ms, 8ms, 100ms);
}

// While the picture stands still, asks the streamer for a key frame and the server for the video.
void WatchTrack::mind_progress(Line& line, Time now) {
  // Any change in the decoder's count since the last call means that a picture came out.
  if (const uint64_t pictures = decoder_.pictures(); std::exchange(pictures_, pictures) != pictures)
    last_picture_at_ = now;
  // Without a source there is nothing to wait for, so an empty stream doesn't count as frozen.
  const bool is_frozen = receiver_.has_sources() && now - last_picture_at_ >= FROZEN_AFTER;
  // Not while a key frame waits in the queue: asking for another would drop the frames that follow it.
  if (is_frozen && now - last_key_frame_at_ >= FROZEN_AFTER) receiver_.want_key_frames();
  if (now < next_wants_at_) return;
  line.say_wants();
  // A freeze shortens only the next wait. If the wants were said at 0 s and the picture stops at 1
  // s, they are said again at 5 s and from then on every second.
  next_wants_at_ = now + (is_frozen ? 1s : 5s);
}

}
