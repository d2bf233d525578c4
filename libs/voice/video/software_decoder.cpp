#include <wels/codec_api.h>

#include "voice/video/h264_decoder.h"

namespace voice::video {
namespace {

const base::Error FAILED{"OpenH264 could not decode the picture"};

DecodedPicture picture_of(uint8_t* const (&planes)[3], const SSysMEMBuffer& layout) {
  const auto plane = [](const uint8_t* bytes, size_t stride, size_t rows) {
    return Plane{{bytes, bytes ? stride * rows : 0}, stride};
  };
  const int chroma_rows = (layout.iHeight + 1) / 2;
  return {.width = uint32_t(layout.iWidth),
          .height = uint32_t(layout.iHeight),
          .y = plane(planes[0], layout.iStride[0], layout.iHeight),
          .u = plane(planes[1], layout.iStride[1], chroma_rows),
          .v = plane(planes[2], layout.iStride[1], chroma_rows)};
}

class SoftwareDecoder final : public H264Decoder {
 public:
  ~SoftwareDecoder() override {
    if (!library_) return;
    library_->Uninitialize();
    WelsDestroyDecoder(library_);
  }

  // Without concealment: a frame that can't be decoded fails, and the picture rests instead of smearing.
  bool open() {
    const SDecodingParam defaults{};
    const auto set_to_0 = [&](DECODER_OPTION option) {
      int value = 0;
      return library_->SetOption(option, &value) == 0;
    };
    return WelsCreateDecoder(&library_) == 0 && set_to_0(DECODER_OPTION_TRACE_LEVEL) &&
           set_to_0(DECODER_OPTION_NUM_OF_THREADS) && library_->Initialize(&defaults) == 0 &&
           set_to_0(DECODER_OPTION_ERROR_CON_IDC);
  }

  Result<void> decode(std::string_view annex_b, const PictureSink& sink) override {
    uint8_t* planes[3]{};
    SBufferInfo output{};
    if (library_->DecodeFrameNoDelay(reinterpret_cast<const uint8_t*>(annex_b.data()), annex_b.size(), planes, &output))
      return std::unexpected(FAILED);
    if (output.iBufferStatus != 1) {
      // Above the Baseline profile the library holds pictures back, in case they are to be reordered.
      int held = 0;
      library_->GetOption(DECODER_OPTION_NUM_OF_FRAMES_REMAINING_IN_BUFFER, &held);
      if (held == 0) return {};
      if (library_->FlushFrame(planes, &output) || output.iBufferStatus != 1) return std::unexpected(FAILED);
    }
    return sink(picture_of(planes, output.UsrData.sSystemBuffer));
  }

 private:
  ISVCDecoder* library_ = nullptr;
};

}

std::unique_ptr<H264Decoder> open_software_decoder(std::stop_token) {
  auto decoder = std::make_unique<SoftwareDecoder>();
  return decoder->open() ? std::move(decoder) : nullptr;
}

}
