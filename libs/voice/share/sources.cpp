#include "voice/share/sources.h"

namespace voice::share {
namespace {

class SystemSources final : public Sources {
 public:
  Result<std::vector<ShareSource>> cameras() override { return {}; }
  Result<std::vector<ShareSource>> share_sources() override { return {}; }
  Result<ShareSource> pick_source() override { return unknown(); }
  std::optional<Picture> thumbnail(SourceId, uint32_t) override { return {}; }
  Result<Capture> open_camera(SourceId, Redraw) override { return unknown(); }
  Result<Capture> open_share(SourceId, const ShareWish&, Redraw) override { return unknown(); }
  std::unique_ptr<SoundCapture> open_sound() override { return SoundCapture::of_desktop(); }
  std::unique_ptr<video::H264Decoder> open_hardware_decoder() override { return {}; }

 private:
  static std::unexpected<base::Error> unknown() { return std::unexpected(base::Error{"Unknown screen source"}); }
};

}

std::unique_ptr<Sources> system_sources(Controls&) {
  return std::make_unique<SystemSources>();
}

}
