/*
 * Sends a clip as a's camera over a simulated line and collects the pictures that reach b. film()
 * moves the made clock in steps of a millisecond, and the callback of frames notes each picture
 * with its time. Setting is_looking to false stops both the asking for pictures and the noting.
 */
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "voice/testing/clip.h"
#include "voice/testing/line_pair.h"
#include "voice/video/cameras.h"
#include "voice/video/sender.h"

namespace voice::testing {

// A's camera on its way to b's screen, on a made clock.
struct CameraPair : LinePair {
  struct Seen {
    uint32_t number = 0;  // 0: a damaged picture
    Time at;
  };

  explicit CameraPair(std::shared_ptr<Clip> filmed = std::make_shared<Clip>()) : clip(std::move(filmed)) {
    a.add(sender);
    b.add(receiver);
    // The source is set before the line flows, so the sender has pictures from the start.
    sender.set_source(clip);
    set_flow(Flow::Flowing);
  }

  // Returns the pictures that b saw meanwhile.
  std::vector<Seen> film(Time::duration span) {
    // Each call starts with an empty list, so pictures from earlier spans are not returned again.
    seen_.clear();
    for (const Time end = now() + span; now() < end; run(std::chrono::milliseconds(1))) {
      clip->film(now());
      if (is_looking) frames->latest(a.user);
    }
    return seen_;
  }

  const std::shared_ptr<Clip> clip;
  bool is_looking = true;
  const std::shared_ptr<video::RemoteFrames> frames = std::make_shared<video::RemoteFrames>([this] { look(); });
  video::VideoSender sender{Role::Call};

 private:
  void look() {
    if (const auto picture = is_looking ? frames->latest(a.user) : std::nullopt)
      seen_.push_back({Clip::number_in(*picture).value_or(0), now()});
  }

  std::vector<Seen> seen_;
  video::RemoteCameras cameras_{frames, {.open_software = video::open_software_decoder, .has_thread = false}};

 public:
  // Takes cameras_ as its sink and must therefore be declared after it, which is why a public part
  // follows the private one.
  video::VideoReceiver receiver{Role::Call, cameras_};
};

}
