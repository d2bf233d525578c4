#include "voice/share/sources.h"

#include <filesystem>
#include <mutex>

#include <fmt/format.h>

#include "base/module.h"
#include "platform/capture/cameras.h"
#include "platform/capture/screens.h"
#include "voice/share/convert.h"
#include "voice/share/kept_pick.h"
#include "voice/share/share.h"
#include "voice/share/vaapi.h"

namespace voice::share {
namespace {

using namespace std::chrono_literals;
using Kind = SourceId::Kind;

constexpr Size CAMERA_SIZE{1280, 720};
constexpr uint32_t CAMERA_FRAMES_PER_SECOND = 30;
constexpr auto THUMBNAIL_WITHIN = 500ms;
constexpr uint64_t FIRST_PICK = uint64_t{1} << 32;  // above every id of X11

std::vector<std::string> graphics_cards() {
  std::vector<std::string> cards;
  std::error_code none;
  for (int number = 128; number < 136; ++number)
    if (auto path = fmt::format("/dev/dri/renderD{}", number); std::filesystem::exists(path, none))
      cards.push_back(path);
  return cards;
}

// Asks the graphics cards in turn, and takes the first that can. Without a card, the module isn't even loaded.
auto open_in_hardware(const Controls& controls, const auto& open) -> decltype(open(VaapiModule(), "")) {
  if (!controls.hardware_video) return {};
  for (const std::string& card : graphics_cards())
    if (const auto module = base::load_module<VaapiModule>("vaapi"))
      if (auto opened = open(**module, card.c_str())) return opened;
  return {};
}

class SystemSources final : public Sources {
 public:
  explicit SystemSources(const Controls& controls) : controls_(controls) {}

  Result<std::vector<ShareSource>> cameras() override {
    std::vector<ShareSource> sources;
    for (const auto& [id, name] : capture::list_cameras()) sources.push_back({to_string({Kind::Camera, id}), name});
    return sources;
  }

  Result<std::vector<ShareSource>> share_sources() override {
    const auto screens = capture::list_screens();
    if (!screens) return std::unexpected(screens.error());
    std::vector<ShareSource> sources;
    for (const auto& [is_window, id, name] : *screens) sources.push_back(screen_source(is_window, id, name));
    return sources;
  }

  Result<std::optional<ShareSource>> pick_source() override {
    auto screen = capture::pick_screen();
    if (!screen) return std::unexpected(screen.error());
    if (!*screen) return std::nullopt;
    const bool is_window = (*screen)->is_window();
    const auto pick = std::make_shared<KeptPick>(std::move(*screen));
    const std::lock_guard lock(mutex_);
    // The picker gives no name.
    ShareSource source = screen_source(is_window, FIRST_PICK + picks_.size(), "");
    source.grant = pick;
    picks_.push_back(pick);
    return source;
  }

  std::optional<Picture> thumbnail(SourceId id, uint32_t most_width) override {
    if (id.number >= FIRST_PICK) return {};  // the user has just seen it in the picker
    const auto stream = open_screen(id, /* with_pointer */ false);
    if (!stream) return {};
    CapturedFrame frame;
    bool has_frame = false;
    (*stream)->next(THUMBNAIL_WITHIN,
                    [&](const auto& picture) { has_frame = deliver_frame(picture, frame).value_or(false); });
    if (!has_frame) return {};

    const Size size = no_wider_than(most_width, frame.size);
    const size_t bytes = size_t{size.width} * size.height * 4;
    const auto rgba = std::make_shared_for_overwrite<uint8_t[]>(bytes);
    scale_bgra_to_rgba(frame, size, {rgba.get(), bytes});
    return Picture{.rgba = rgba, .width = size.width, .height = size.height};
  }

  Result<Capture> open_camera(SourceId id, Redraw redraw) override {
    const ShareWish wish{.height = CAMERA_SIZE.height, .frames_per_second = CAMERA_FRAMES_PER_SECOND};
    return start(capture::open_camera(id.number, CAMERA_SIZE), id, wish, std::move(redraw));
  }

  Result<Capture> open_share(SourceId id, const ShareWish& wish, Redraw redraw) override {
    return start(open_screen(id, /* with_pointer */ true), id, wish, std::move(redraw));
  }

  std::unique_ptr<SoundCapture> open_sound() override { return SoundCapture::of_desktop(); }

  std::unique_ptr<video::H264Decoder> open_hardware_decoder() override {
    return open_in_hardware(controls_,
                            [](const VaapiModule& module, const char* card) { return module.open_decoder(card); });
  }

 private:
  static ShareSource screen_source(bool is_window, uint64_t number, std::string name) {
    return {to_string({is_window ? Kind::Window : Kind::Display, number}), std::move(name), is_window};
  }

  Result<std::unique_ptr<capture::Stream>> open_screen(SourceId id, bool with_pointer) {
    if (id.kind == Kind::Camera) return std::unexpected(base::Error{"A camera is not a screen source"});
    if (id.number < FIRST_PICK)
      return capture::open_screen({.is_window = id.kind == Kind::Window, .id = uint32_t(id.number)}, with_pointer);

    std::unique_lock lock(mutex_);
    if (id.number - FIRST_PICK >= picks_.size()) return std::unexpected(base::Error{"Unknown screen source"});
    const auto pick = picks_[id.number - FIRST_PICK].lock();
    lock.unlock();
    if (!pick) return std::unexpected(base::Error{"The selected screen or window stopped sharing"});
    return pick->open();
  }

  Result<Capture> start(Result<std::unique_ptr<capture::Stream>> stream, SourceId id, const ShareWish& wish,
                        Redraw redraw) {
    if (!stream) return std::unexpected(stream.error());
    const auto fitted = fit_format((*stream)->size(), wish.height, wish.frames_per_second);
    if (!fitted) return std::unexpected(fitted.error());
    const auto open_hardware = [&controls = controls_](const VideoFormat& format, uint32_t bitrate) {
      return open_in_hardware(controls, [&](const VaapiModule& module, const char* card) {
        return module.open_encoder(card, format, bitrate);
      });
    };
    ShareSettings settings{id.kind == Kind::Camera, *fitted, open_hardware};
    if (!settings.is_camera) settings.height = wish.height;
    return start_screen_share(std::move(*stream), std::move(settings), std::move(redraw));
  }

  const Controls& controls_;
  std::mutex mutex_;
  std::vector<std::weak_ptr<KeptPick>> picks_;
};

}

std::unique_ptr<Sources> system_sources(Controls& controls) {
  return std::make_unique<SystemSources>(controls);
}

}
