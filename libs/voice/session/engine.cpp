#include "voice/session/engine.h"

#include <algorithm>
#include <atomic>

#include "voice/audio/devices.h"
#include "voice/audio/ogg_opus.h"
#include "voice/audio/worker.h"
#include "voice/session/call.h"

namespace voice {
namespace {

class RunningEngine final : public Engine {
 public:
  explicit RunningEngine(Workshop shop) : shop_(std::move(shop)) {}
  ~RunningEngine() override { shop_.threads.wait(); }

  std::unique_ptr<VoiceCall> make_call(CallSettings settings, Redraw redraw) override {
    return voice::make_call(shop_, std::move(settings), std::move(redraw));
  }

  std::unique_ptr<MicTest> test_microphone() override {
    const auto worker = std::make_shared<audio::Worker>(shop_.controls, shop_.devices, audio::Use::MicTest);
    auto test = audio::start_mic_test(worker);
    if (!shop_.threads.start("talverno-mic-test", [worker] { worker->run(); })) worker->stop();
    return test;
  }

  AudioDeviceList audio_devices() override { return audio::list_devices(shop_.devices); }
  std::optional<Sound> read_ogg_opus(std::string_view file) override { return audio::read_ogg_opus(file); }
  Result<std::vector<ShareSource>> cameras() override { return shop_.sources.cameras(); }
  Result<std::vector<ShareSource>> share_sources() override { return shop_.sources.share_sources(); }
  Result<std::optional<ShareSource>> pick_source() override { return shop_.sources.pick_source(); }

  std::optional<Picture> thumbnail(std::string source_id, uint32_t most_width) override {
    const auto id = share::parse_source_id(source_id);
    auto picture = id ? shop_.sources.thumbnail(*id, std::max(most_width, 1u)) : std::nullopt;
    if (picture) picture->number = ++thumbnails_;
    return picture;
  }

  Result<std::shared_ptr<CameraFeed>> open_camera(std::string source_id, Redraw redraw) override {
    const auto id = share::parse_source_id(source_id);
    if (!id || id->kind != share::SourceId::Kind::Camera) return std::unexpected(base::Error{"Unknown camera"});
    auto capture = shop_.sources.open_camera(*id, std::move(redraw));
    if (!capture) return std::unexpected(capture.error());
    return make_camera_feed(shop_.hold(std::move(*capture)));
  }

  void finish(std::chrono::milliseconds at_most) override { shop_.threads.wait(at_most); }

 private:
  const Workshop shop_;
  std::atomic<uint64_t> thumbnails_ = 0;
};

}

std::unique_ptr<Engine> make_engine(Controls& controls, audio_devices::Devices& devices, share::Sources& sources) {
  return std::make_unique<RunningEngine>(Workshop{controls, devices, sources, {}});
}

}
