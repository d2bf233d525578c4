#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "base/result.h"
#include "voice/call/controls.h"
#include "voice/call/engine.h"
#include "voice/share/source_id.h"
#include "voice/stream/sound_capture.h"
#include "voice/video/h264_decoder.h"
#include "voice/video/source.h"

namespace voice::share {

// A camera or a screen that is being filmed. It ends when both members are gone, on a thread that may wait for that.
struct Capture {
  std::shared_ptr<video::VideoSource> video;
  std::function<std::optional<Picture>()> preview;  // returns the newest and requests the next. Any thread; never waits
};

// What a machine has for video: the real one's, or a test's. For any thread; each function may wait.
class Sources {
 public:
  virtual ~Sources() = default;

  virtual Result<std::vector<ShareSource>> cameras() = 0;
  virtual Result<std::vector<ShareSource>> share_sources() = 0;
  virtual Result<std::optional<ShareSource>> pick_source() = 0;
  virtual std::optional<Picture> thumbnail(SourceId, uint32_t most_width) = 0;  // the engine numbers it

  virtual Result<Capture> open_camera(SourceId, Redraw) = 0;
  virtual Result<Capture> open_share(SourceId, const ShareWish&, Redraw) = 0;
  virtual std::unique_ptr<SoundCapture> open_sound() = 0;

  virtual std::unique_ptr<video::H264Decoder> open_hardware_decoder() = 0;  // null: there is none
};

std::unique_ptr<Sources> system_sources(Controls&);

}
