#include "voice/testing/line_pair.h"

#include <algorithm>

namespace voice::testing {

void LinePair::End::set_flow(Flow flow) {
  for (Track* track : tracks_) track->flow(*this, flow, pair_.now_);
}

void LinePair::End::receive(const Peer& peer) {
  for (Track* track : tracks_) track->peer(*this, peer, pair_.now_);
}

void LinePair::End::receive(const Rtp& packet) {
  for (Track* track : tracks_) track->packet(*this, packet, pair_.now_);
}

void LinePair::End::receive_rtcp(std::string_view compound) {
  for (Track* track : tracks_) track->rtcp(*this, compound, pair_.now_);
}

void LinePair::End::send(const Rtp& packet, const char*) {
  sent.push_back(packet);
  Rtp forwarded = packet;
  forwarded.transport_sequence = transport_sequence_++;
  const std::vector<Time> arrivals = route_.arrivals(packet.ssrc, pair_.now_);
  if (loses && loses(packet)) return;
  for (const Time time : arrivals) other().arriving_.emplace(time, forwarded);
}

void LinePair::End::send_rtcp(std::string_view compound, const char*) {
  sent_rtcp.emplace_back(compound);
  for (const Time time : route_.arrivals(0, pair_.now_)) other().arriving_.emplace(time, std::string(compound));
}

Result<std::string> LinePair::End::encrypt(Media, std::string_view frame) {
  if (fails_to_encrypt) return std::unexpected(base::Error{"told not to encrypt"});
  return std::string(frame);
}

Result<std::string> LinePair::End::decrypt(UserId, Media, std::string_view frame) {
  if (fails_to_decrypt) return std::unexpected(base::Error{"told not to decrypt"});
  return std::string(frame);
}

void LinePair::End::say_speaking(uint8_t flags) {
  said_speaking.push_back(flags);
  other().arriving_.emplace(pair_.now_, Peer{.user = user, .audio_ssrc = ssrcs.audio});
}

void LinePair::End::say_video(std::optional<VideoFormat> format) {
  said_video.push_back(format);
  std::vector<VideoSsrcs> video;
  if (format) video.push_back({ssrcs.video, ssrcs.rtx ? std::optional(ssrcs.rtx) : std::nullopt});
  other().arriving_.emplace(pair_.now_, Peer{.user = user, .audio_ssrc = ssrcs.audio, .video = video});
}

void LinePair::End::end(std::string why) {
  if (!ended) ended = std::move(why);
}

std::function<void()> LinePair::End::waker() {
  return [is_woken = is_woken_] { *is_woken = true; };
}

std::optional<Time> LinePair::End::next_due() {
  if (*is_woken_) return pair_.now_;
  std::optional<Time> due;
  if (!arriving_.empty()) due = arriving_.begin()->first;
  // Never at once: a track that stays due would stop the clock.
  const Time soon = pair_.now_ + std::chrono::microseconds(100);
  for (Track* track : tracks_)
    if (const auto wish = track->wake_at()) due = std::min(due.value_or(Time::max()), std::max(*wish, soon));
  return due;
}

void LinePair::End::do_what_is_due() {
  while (!arriving_.empty() && arriving_.begin()->first <= pair_.now_) {
    const auto arrival = std::move(arriving_.extract(arriving_.begin()).mapped());
    if (const auto* packet = std::get_if<Rtp>(&arrival)) receive(*packet);
    if (const auto* compound = std::get_if<std::string>(&arrival)) receive_rtcp(*compound);
    if (const auto* peer = std::get_if<Peer>(&arrival)) receive(*peer);
  }
  const bool is_woken = is_woken_->exchange(false);
  for (Track* track : tracks_)
    if (is_woken || track->wake_at().value_or(Time::max()) <= pair_.now_) track->wake(*this, pair_.now_);
}

void LinePair::set_flow(Flow flow) {
  a.set_flow(flow);
  b.set_flow(flow);
}

void LinePair::run(Time::duration span, const std::function<void()>& before_tick) {
  const Time until = now_ + span;
  for (;;) {
    const Time next = std::min({next_tick_, a.next_due().value_or(next_tick_), b.next_due().value_or(next_tick_)});
    if (next > until) break;
    now_ = next;
    a.do_what_is_due();
    b.do_what_is_due();
    if (now_ < next_tick_) continue;
    next_tick_ += TICK;
    if (before_tick) before_tick();
    for (End* end : {&a, &b})
      for (Track* track : end->tracks_) track->tick(*end, now_);
  }
  now_ = until;
}

}
