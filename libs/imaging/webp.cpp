#include <algorithm>
#include <memory>
#include <utility>

#include <webp/decode.h>
#include <webp/demux.h>

#include "imaging/formats.h"

namespace imaging {
namespace {

struct CloseDecoder {
  void operator()(WebPAnimDecoder* decoder) const { WebPAnimDecoderDelete(decoder); }
};

Result<WebPBitstreamFeatures> features_of(std::string_view file) {
  WebPBitstreamFeatures features;
  if (WebPGetFeatures(reinterpret_cast<const uint8_t*>(file.data()), file.size(), &features) != VP8_STATUS_OK)
    return std::unexpected(base::Error{"the WebP file is damaged"});
  if (const auto fits = checked_size(uint64_t(features.width), uint64_t(features.height)); !fits)
    return std::unexpected(fits.error());
  return features;
}

class WebPAnimation : public Animation {
 public:
  explicit WebPAnimation(WebPAnimDecoder* decoder) : decoder_(decoder) {
    WebPAnimInfo file;
    WebPAnimDecoderGetInfo(decoder, &file);
    canvas_ = {file.canvas_width, file.canvas_height};
    frame_count = file.frame_count;
  }

  Result<std::optional<Frame>> next() override {
    if (!WebPAnimDecoderHasMoreFrames(decoder_.get())) return std::nullopt;
    uint8_t* pixels = nullptr;
    int end = 0;
    if (!WebPAnimDecoderGetNext(decoder_.get(), &pixels, &end))
      return std::unexpected(base::Error{"a frame of the WebP file is damaged"});
    std::copy_n(pixels, canvas_.rgba.size(), canvas_.rgba.data());
    const int begin = std::exchange(end_, end);
    return Frame{&canvas_, uint32_t(std::max(end - begin, 0))};
  }

 private:
  std::unique_ptr<WebPAnimDecoder, CloseDecoder> decoder_;
  Picture canvas_;
  int end_ = 0;
};

}

Result<Size> webp_size(std::string_view file) {
  const auto features = features_of(file);
  if (!features) return std::unexpected(features.error());
  return Size{uint32_t(features->width), uint32_t(features->height)};
}

Result<void> decode_webp(std::string_view file, std::span<uint8_t> rgba) {
  const auto features = features_of(file);
  if (!features) return std::unexpected(features.error());
  if (features->has_animation) return first_frame(open_webp(file), rgba);
  if (!WebPDecodeRGBAInto(reinterpret_cast<const uint8_t*>(file.data()), file.size(), rgba.data(), rgba.size(),
                          features->width * 4))
    return std::unexpected(base::Error{"the WebP file is damaged"});
  return {};
}

Result<std::unique_ptr<Animation>> open_webp(std::string_view file) {
  const auto features = features_of(file);
  if (!features) return std::unexpected(features.error());
  const WebPData bytes{reinterpret_cast<const uint8_t*>(file.data()), file.size()};
  WebPAnimDecoder* decoder = WebPAnimDecoderNew(&bytes, nullptr);
  if (!decoder) return std::unexpected(base::Error{"the WebP file is damaged"});
  return std::make_unique<WebPAnimation>(decoder);
}

}
