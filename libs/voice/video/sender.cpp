#include "voice/video/sender.h"

#include <random>
#include <utility>

#include "base/log.h"
#include "voice/transport/wire.h"
#include "voice/video/rtp/rtcp.h"
#include "voice/video/sps.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;

constexpr auto CONGESTED_AFTER = 500ms, BETWEEN_KEY_FRAME_WISHES = 500ms;
constexpr int MOST_FAILURES = 30;

Result<std::vector<Packet>> packets_of(Line& line, EncodedFrame frame) {
  auto bytes = rewrite_h264_sps(std::move(frame.annex_b));
  if (bytes) bytes = line.encrypt(Media::Video, *bytes);
  if (!bytes) return std::unexpected(bytes.error());
  return packetize_h264_frame(*bytes, frame.timestamp);
}

}

VideoSender::VideoSender(Role role)
    : role_(role), sequence_(std::random_device()()), rtx_sequence_(std::random_device()()) {}

VideoSender::~VideoSender() {
  if (is_sending_) source_->set_sending(false);
  if (malformed_rtcp_ > 0) log::info("voice::video", "video: dropped {} malformed reports on ours", malformed_rtcp_);
}

void VideoSender::set_source(std::shared_ptr<VideoSource> source) {
  const std::lock_guard lock(mutex_);
  next_source_ = std::move(source);
}

void VideoSender::flow(Line&, Flow flow, Time) {
  is_flowing_ = flow == Flow::Flowing;
  if (!is_flowing_) pause();
}

void VideoSender::rtcp(Line& line, std::string_view compound, Time now) {
  if (!is_sending_) return;
  const auto feedback = read_rtcp_feedback(compound, line.own().video);
  if (!feedback) {
    ++malformed_rtcp_;
    return;
  }
  if (feedback->fraction_lost) bitrate_.note_loss(*feedback->fraction_lost);
  if (feedback->remb_bitrate) bitrate_.note_estimate(*feedback->remb_bitrate);
  if (history_.queue_nacks(feedback->nack_sequences, now) && !feedback->picture_loss) return;

  ++source_->counters().key_frame_requests;
  if (now < next_key_frame_wish_at_) return;
  next_key_frame_wish_at_ = now + BETWEEN_KEY_FRAME_WISHES;
  source_->want_key_frame();
}

void VideoSender::tick(Line& line, Time now) {
  std::unique_lock lock(mutex_);
  auto next_source = std::exchange(next_source_, {});
  lock.unlock();
  if (next_source) change_source(line, std::move(*next_source), now);

  history_.prune(now);
  if (source_ && is_flowing_ && line.own().video != 0) {
    if (bitrate_.update(now)) source_->set_bitrate(bitrate_.current());
    if (!is_sending_ || source_->format() != format_) announce(line);
    source_->set_sending(true);  // each tick: the connection before this one may have switched it off as it ended
  }
  wake(line, now);
}

std::optional<Time> VideoSender::wake_at() {
  if (pacer_.is_empty() && !history_.has_pending()) return {};
  return pacer_.next_wake();
}

void VideoSender::wake(Line& line, Time now) {
  if (!pacer_.is_empty() && now - pacer_.last_progress() >= CONGESTED_AFTER) {
    ++source_->counters().dropped_frames;
    restart_with_key_frame();
  }
  if (const auto due = wake_at(); due && *due <= now) send_due(line, now);

  // One frame at a time: the others wait in the source, which encodes less while they do.
  while (pacer_.is_empty()) {
    auto frame = next_frame(line, now);
    if (!frame) return;
    queue(line, std::move(*frame), now);
  }
}

void VideoSender::change_source(Line& line, std::shared_ptr<VideoSource> source, Time now) {
  pause();
  if (std::exchange(is_announced_, false)) line.say_video(std::nullopt);
  source_ = std::move(source);
  failures_in_a_row_ = 0;
  if (!source_) return;
  bitrate_ = {source_->format().max_bitrate, now};
  source_->set_bitrate(bitrate_.current());
  source_->on_frame(line.waker());
}

void VideoSender::announce(Line& line) {
  format_ = source_->format();
  bitrate_.set_max_level(format_.max_bitrate);
  line.say_video(format_);
  is_announced_ = is_sending_ = true;
  restart_with_key_frame();
}

void VideoSender::pause() {
  if (!std::exchange(is_sending_, false)) return;
  source_->set_sending(false);
  pacer_.clear();
  history_ = {};
}

void VideoSender::restart_with_key_frame() {
  pacer_.clear();
  history_ = {};
  while (source_->take().value_or(std::nullopt)) ++source_->counters().dropped_frames;  // take() repeats an end
  awaits_key_frame_ = true;
  source_->want_key_frame();
}

std::optional<EncodedFrame> VideoSender::next_frame(Line& line, Time now) {
  if (!source_) return {};
  auto frame = source_->take();
  if (frame) return std::move(*frame);
  if (role_ == Role::Stream) line.end(frame.error().text);
  change_source(line, nullptr, now);
  return {};
}

void VideoSender::queue(Line& line, EncodedFrame frame, Time now) {
  VideoCounters& counters = source_->counters();
  if (!is_sending_ || (awaits_key_frame_ && !frame.is_key)) {
    ++counters.dropped_frames;
    return;
  }
  if (role_ == Role::Stream && frame.annex_b.size() > MOST_ENCODED_BYTES)
    return line.end("Encoded stream frame exceeds the sharing limit");

  auto packets = packets_of(line, std::move(frame));
  if (!packets) {
    ++counters.dropped_frames;
    awaits_key_frame_ = true;
    source_->want_key_frame();
    if (++failures_in_a_row_ == MOST_FAILURES) line.end(packets.error().text);
    return;
  }
  failures_in_a_row_ = 0;
  awaits_key_frame_ = false;
  ++counters.frames;
  pacer_.queue_frame(std::move(*packets), now, bitrate_.current());
  send_due(line, now);
}

void VideoSender::send_due(Line& line, Time now) {
  const Ssrcs own = line.own();
  const bool is_camera = role_ == Role::Call;
  if (history_.has_pending() && pacer_.allow_retransmission(now, bitrate_.current())) {
    if (const auto lost = history_.next_retransmission(now)) {
      Rtp rtp{.type = RTP_RTX,
              .marker = lost->marker,
              .sequence = rtx_sequence_++,
              .timestamp = lost->timestamp,
              .ssrc = own.rtx};
      append_u16(rtp.payload, lost->sequence);
      rtp.payload += lost->payload;
      send(line, rtp, is_camera ? "Camera retransmission failed" : "Stream retransmission failed");
    }
  }
  for (Packet& packet : pacer_.take_due(now, bitrate_.current())) {
    packet.sequence = sequence_++;
    send(line,
         {.type = RTP_H264,
          .marker = packet.marker,
          .sequence = packet.sequence,
          .timestamp = packet.timestamp,
          .ssrc = own.video,
          .payload = packet.payload},
         is_camera ? "Camera UDP send failed" : "Stream UDP send failed");
    // The first frame that leaves is a key frame: with it, a stream is live.
    if (packet.marker && !std::exchange(has_sent_key_frame_, true) && !is_camera) line.report(Connected{});
    if (own.rtx != 0) history_.remember(std::move(packet), now);
  }
}

void VideoSender::send(Line& line, const Rtp& rtp, const char* failure) {
  line.send(rtp, failure);
  source_->counters().bytes += rtp.payload.size() + RTP_OVERHEAD;
}

}
