#include "voice/video/receiver.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "voice/transport/wire.h"
#include "voice/video/annex_b.h"
#include "voice/video/counters.h"
#include "voice/video/rtp/rtcp.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;

constexpr size_t MOST_SOURCES = 16;

struct Manner {
  Time::duration between_key_frame_requests;
  const char *nack_failed, *key_frame_request_failed, *report_failed, *feedback_failed;
};
constexpr Manner OF_CAMERAS{1s, "Camera NACK send failed", "Camera keyframe request failed",
                            "Camera reception report failed", "Camera transport feedback failed"};
constexpr Manner OF_STREAMS{200ms, "Stream NACK send failed", "Stream RTCP send failed",
                            "Stream reception report failed", "Stream transport feedback failed"};

const Manner& manner(Role role) {
  return role == Role::Call ? OF_CAMERAS : OF_STREAMS;
}

bool has_come(Time& due, Time now, Time::duration then_in) {
  if (now < due) return false;
  due = now + then_in;
  return true;
}

}

VideoReceiver::VideoReceiver(Role role, FrameSink& sink) : role_(role), sink_(sink) {}

VideoReceiver::~VideoReceiver() {
  if (counts_.losses + counts_.unknown_packets + counts_.malformed_rtcp == 0) return;
  log::info("voice::video",
            "video: {} frames, {} losses; dropped {} packets of unknown sources and {} malformed reports",
            counts_.frames, counts_.losses, counts_.unknown_packets, counts_.malformed_rtcp);
}

void VideoReceiver::want_key_frame(UserId user) {
  if (std::ranges::count(sources_, user, &Source::user)) awaiting_key_frame_.insert(user);
}

void VideoReceiver::want_key_frames() {
  for (const Source& source : sources_) awaiting_key_frame_.insert(source.user);
}

bool VideoReceiver::has_source(UserId user, uint32_t ssrc) const {
  return std::ranges::any_of(sources_,
                             [&](const Source& source) { return source.user == user && source.ssrc == ssrc; });
}

void VideoReceiver::flow(Line&, Flow flow, Time) {
  has_keys_ = flow == Flow::Flowing || flow == Flow::Changing;
  const bool flows = role_ == Role::Call ? has_keys_ : flow == Flow::Flowing;
  if (std::exchange(is_flowing_, flows) == flows) return;
  want_key_frames();
  for (Source& source : sources_) source.has_had_key_frame = false;
}

// A faulty announcement ends a watched stream; a call goes on without that camera.
void VideoReceiver::peer(Line& line, const Peer& peer, Time) {
  if (peer.has_left) return keep_only(peer.user, {});
  if (!peer.video) return;

  std::vector<VideoSsrcs> streams = *peer.video;
  std::erase_if(streams, [own = line.own()](const VideoSsrcs& stream) {
    return stream.ssrc == 0 || stream.ssrc == own.audio || stream.ssrc == own.video;
  });
  keep_only(peer.user, streams);
  for (const VideoSsrcs& stream : streams)
    if (const auto announced = announce(peer.user, stream); !announced && role_ == Role::Watch)
      return line.end(announced.error().text);

  if (!std::ranges::count(sources_, peer.user, &Source::user)) return;
  sink_.expect(peer.user);
  if (role_ != Role::Call) return;
  want_key_frame(peer.user);
  next_wants_at_ = {};
}

void VideoReceiver::packet(Line& line, const Rtp& rtp, Time now) {
  if (rtp.transport_sequence && (role_ == Role::Watch || has_sources()))
    arrivals_.record_arrival(*rtp.transport_sequence, now);
  const bool is_resent = rtp.type == RTP_RTX;
  if (!has_keys_ || (rtp.type != RTP_H264 && !is_resent)) return;

  Source* source = find(is_resent ? &Source::rtx : &Source::ssrc, rtp.ssrc);
  if (!source) {
    ++counts_.unknown_packets;
    return;
  }
  const size_t header = is_resent ? 2 : 0;  // its original sequence number
  if (rtp.payload.size() <= header) {
    ++counts_.empty_packets;
    if (is_resent) return;
  }
  if (VideoCounters* counters = sink_.counters(source->user)) counters->bytes += rtp.payload.size();
  receive(line, *source,
          {.sequence = is_resent ? read_u16(rtp.payload, 0) : rtp.sequence,
           .timestamp = rtp.timestamp,
           .marker = rtp.marker,
           .payload = rtp.payload.substr(header)},
          now);
}

void VideoReceiver::rtcp(Line&, std::string_view compound, Time now) {
  const auto feedback = read_rtcp_feedback(compound);
  if (!feedback) {
    ++counts_.malformed_rtcp;
    return;
  }
  for (const SenderReport& report : feedback->sender_reports)
    if (Source* source = find(&Source::ssrc, report.ssrc)) source->reception.record_sender_report(report, now);
}

void VideoReceiver::tick(Line& line, Time now) {
  if (!is_flowing_ || (role_ == Role::Call && !has_sources())) return;
  for (Source& source : sources_) drain(line, source, now);
  ask_for_packets(line, now);
  ask_for_key_frames(line, now);
  if (role_ == Role::Call && has_come(next_wants_at_, now, 5s)) line.say_wants();
  report(line, now);
}

VideoReceiver::Source* VideoReceiver::find(uint32_t Source::* kind, uint32_t ssrc) {
  const auto source = std::ranges::find(sources_, ssrc, kind);
  return ssrc != 0 && source != sources_.end() ? &*source : nullptr;
}

Result<void> VideoReceiver::announce(UserId user, const VideoSsrcs& stream) {
  if (const Source* taken = find(&Source::ssrc, stream.ssrc); taken && taken->user != user) {
    const UserId former = taken->user;
    sources_.erase(sources_.begin() + (taken - sources_.data()));
    if (!std::ranges::count(sources_, former, &Source::user)) keep_only(former, {});
  }
  Source* source = find(&Source::ssrc, stream.ssrc);
  if (!source) {
    if (sources_.size() == MOST_SOURCES)
      return std::unexpected(base::Error{"Voice channel announces more video sources than supported"});
    source = &sources_.emplace_back(Source{.user = user, .ssrc = stream.ssrc});
    want_key_frame(user);
  }
  if (!stream.rtx) return {};
  const Source* paired = find(&Source::rtx, *stream.rtx);
  if (find(&Source::ssrc, *stream.rtx) || (paired && paired != source))
    return std::unexpected(base::Error{"Invalid video retransmission SSRC"});
  source->rtx = *stream.rtx;
  return {};
}

void VideoReceiver::keep_only(UserId user, const std::vector<VideoSsrcs>& streams) {
  std::erase_if(sources_, [&](const Source& source) {
    return source.user == user && !std::ranges::count(streams, source.ssrc, &VideoSsrcs::ssrc);
  });
  if (std::ranges::count(sources_, user, &Source::user)) return;
  awaiting_key_frame_.erase(user);
  sink_.forget(user);
}

void VideoReceiver::receive(Line& line, Source& source, Packet packet, Time now) {
  source.reception.record_packet(packet.sequence, packet.timestamp, now);
  if (!source.newest_at || int16_t(packet.sequence - source.newest_sequence) > 0) {
    source.newest_sequence = packet.sequence;
    if (!packet.payload.empty()) source.newest_at = now;
  }
  if (source.reorder.insert(std::move(packet), now)) source.depacketizer.break_off();
  drain(line, source, now);
}

void VideoReceiver::drain(Line& line, Source& source, Time now) {
  const auto note_loss = [&] {
    if (!source.depacketizer.take_loss()) return;
    ++counts_.losses;
    want_key_frame(source.user);
  };
  while (const auto next = source.reorder.next_in_order(now)) {
    if (next->follows_loss) source.depacketizer.break_off();
    const auto frame = source.depacketizer.take(next->packet);
    if (!frame) continue;
    ++counts_.frames;
    note_loss();  // before the frame: a key frame makes up for it
    if (hand_on(line, source, *frame, next->packet.timestamp, now)) continue;
    want_key_frame(source.user);
    if (VideoCounters* counters = sink_.counters(source.user)) ++counters->dropped_frames;
  }
  note_loss();
}

bool VideoReceiver::hand_on(Line& line, Source& source, std::string_view sealed, uint32_t timestamp, Time now) {
  auto annex_b = line.decrypt(source.user, Media::Video, sealed);
  if (!annex_b) {
    ++counts_.unopened_frames;
    return false;
  }
  const bool is_key = is_h264_keyframe(*annex_b);
  if (is_key) {
    awaiting_key_frame_.erase(source.user);
    for (Source& other : sources_)  // one decoder serves all sources of a user
      if (other.user == source.user) other.has_had_key_frame = &other == &source;
  }
  const bool follows_loss = awaiting_key_frame_.contains(source.user);
  if (!source.has_had_key_frame || (follows_loss && !sink_.goes_on_after_loss(source.user))) return false;
  return sink_.take({source.user, source.ssrc, timestamp, is_key, std::move(*annex_b)}, now);
}

void VideoReceiver::ask_for_packets(Line& line, Time now) {
  for (Source& source : sources_) {
    if (source.rtx == 0) continue;
    if (const auto missing = source.reorder.take_nacks(now); !missing.empty())
      line.send_rtcp(build_nack(line.own().audio, source.ssrc, missing), manner(role_).nack_failed);
  }
}

void VideoReceiver::ask_for_key_frames(Line& line, Time now) {
  for (const UserId user : sink_.take_key_frame_wishes()) want_key_frame(user);
  for (const UserId user : awaiting_key_frame_) {
    Source& active = *std::ranges::max_element(
        sources_, {}, [&](const Source& source) { return std::pair(source.user == user, source.newest_at); });
    if (active.key_frame_asked_at && now - *active.key_frame_asked_at < manner(role_).between_key_frame_requests)
      continue;
    active.key_frame_asked_at = now;
    line.send_rtcp(build_picture_loss(line.own().audio, active.ssrc), manner(role_).key_frame_request_failed);
    if (VideoCounters* counters = sink_.counters(user)) ++counters->key_frame_requests;
  }
}

void VideoReceiver::report(Line& line, Time now) {
  const uint32_t own = line.own().audio;
  if (has_come(next_report_at_, now, 1s)) {
    std::vector<ReportBlock> blocks;
    for (Source& source : sources_)
      if (const auto block = source.reception.take_report(source.ssrc, now)) blocks.push_back(*block);
    line.send_rtcp(build_receiver_report(own, blocks), manner(role_).report_failed);
  }
  if (!has_come(next_feedback_at_, now, 100ms)) return;
  for (int message = 0; message < 2; ++message)
    if (const auto feedback = arrivals_.build_feedback(own, now))
      line.send_rtcp(*feedback, manner(role_).feedback_failed);
}

}
