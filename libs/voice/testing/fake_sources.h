#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "voice/share/sources.h"
#include "voice/testing/clip.h"
#include "voice/testing/fake_devices.h"

namespace voice::testing {

// A machine with "camera:1" and "display:1", which film numbered pictures, and with other programs that make a sound.
class FakeSources final : public share::Sources {
 public:
  struct Setup {
    VideoFormat camera{320, 180, 15}, screen{480, 270, 15};
    Signal desktop_sound;               // empty: silence
    share::Sources* screens = nullptr;  // shared in place of "display:1"
  };
  explicit FakeSources(Setup setup) : setup_(std::move(setup)) {}

  std::shared_ptr<Clip> clip(share::SourceId::Kind);  // null: it isn't open

  Result<std::vector<ShareSource>> cameras() override;
  Result<std::vector<ShareSource>> share_sources() override;
  Result<std::optional<ShareSource>> pick_source() override { return share_sources()->front(); }
  std::optional<Picture> thumbnail(share::SourceId, uint32_t most_width) override;
  Result<share::Capture> open_camera(share::SourceId id, Redraw) override { return open(id, setup_.camera); }
  Result<share::Capture> open_share(share::SourceId id, const ShareWish& wish, Redraw redraw) override {
    return setup_.screens ? setup_.screens->open_share(id, wish, std::move(redraw)) : open(id, setup_.screen);
  }
  std::unique_ptr<SoundCapture> open_sound() override;
  std::unique_ptr<video::H264Decoder> open_hardware_decoder() override { return {}; }

 private:
  Result<share::Capture> open(share::SourceId, const VideoFormat&);

  const Setup setup_;
  std::mutex mutex_;
  std::map<share::SourceId::Kind, std::weak_ptr<Clip>> clips_;
};

}
