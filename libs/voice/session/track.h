#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "voice/call/engine.h"
#include "voice/transport/rtp.h"

// A connection drives tracks, which turn sound and pictures into packets and back. A track owns no socket and reads no
// clock: it is given a line and the time, all on the connection's thread.
namespace voice {

using Time = std::chrono::steady_clock::time_point;

constexpr std::chrono::milliseconds TICK{20};

enum class Role { Call, Stream, Watch };
enum class Media { Audio, Video };

enum class Flow {
  Stopped,   // no keys, or no server: at the start, and while either is renewed. What waits is stale
  Alone,     // nobody else is there
  Changing,  // the keys are good and new ones wait: voices and received cameras go on, the rest pauses
  Flowing,
};

// 0: none. A server may give no SSRC for video or for retransmissions.
struct Ssrcs {
  uint32_t audio = 0, video = 0, rtx = 0;
};

struct VideoSsrcs {
  uint32_t ssrc = 0;
  std::optional<uint32_t> rtx;
  bool operator==(const VideoSsrcs&) const = default;
};

struct VideoFormat {
  uint32_t width = 0, height = 0, frames_per_second = 0, max_bitrate = 0;
  bool operator==(const VideoFormat&) const = default;
};

// What one message of the server says about another user, who may not have been announced yet. Whether they belong to
// the call is checked by decrypt().
struct Peer {
  UserId user = 0;
  bool has_left = false;
  uint32_t audio_ssrc = 0;                       // 0: no news
  std::optional<std::vector<VideoSsrcs>> video;  // none: no news; empty: they send none
};

class Line {
 public:
  virtual ~Line() = default;

  virtual Ssrcs own() = 0;

  // Sealed and sent at once, or lost. When sending has failed for 10 s, the connection ends with `failure`.
  virtual void send(const Rtp&, const char* failure) = 0;
  virtual void send_rtcp(std::string_view compound, const char* failure) = 0;

  // For a whole frame, from end to end. Both fail without keys; decrypt() refuses strangers.
  virtual Result<std::string> encrypt(Media, std::string_view frame) = 0;
  virtual Result<std::string> decrypt(UserId, Media, std::string_view frame) = 0;

  // These go to the server. After a resume it has already been told "not speaking" when the flow begins.
  virtual void say_speaking(uint8_t flags) = 0;
  virtual void say_video(std::optional<VideoFormat>) = 0;  // none: we send no video
  virtual void say_wants() = 0;                            // we want everybody's video

  virtual void report(VoiceEvent) = 0;
  virtual void end(std::string why) = 0;  // after the track has returned; the first reason counts

  // Returns a function that any thread may call, also after the end. Soon after that, wake() is called for every track.
  virtual std::function<void()> waker() = 0;
};

// Every track hears everything.
class Track {
 public:
  virtual ~Track() = default;

  virtual void flow(Line&, Flow, Time) {}  // when it changes; it begins as Stopped
  virtual void peer(Line&, const Peer&, Time) {}
  virtual void packet(Line&, const Rtp&, Time) {}  // also while the flow is stopped
  virtual void rtcp(Line&, std::string_view /*compound*/, Time) {}
  virtual void tick(Line&, Time) {}  // on a fixed grid, with the real time; late ticks are made up for

  virtual std::optional<Time> wake_at() { return {}; }  // asked after each of these calls
  virtual void wake(Line&, Time) {}                     // at that time, or earlier because of another track
};

}
