#include "voice/share/software_encoder.h"

#include <algorithm>
#include <cassert>
#include <numeric>
#include <thread>

#include <wels/codec_api.h>

#include "voice/video/bitrate.h"

namespace voice::share {
namespace {

constexpr int SECONDS_BETWEEN_KEY_FRAMES = 5;

void close(ISVCEncoder* library) {
  library->Uninitialize();
  WelsDestroySVCEncoder(library);
}

void configure(SEncParamExt& settings, const VideoFormat& format, uint32_t bitrate) {
  SSpatialLayerConfig& layer = settings.sSpatialLayers[0];
  settings.iUsageType = SCREEN_CONTENT_REAL_TIME;
  settings.iPicWidth = layer.iVideoWidth = format.width;
  settings.iPicHeight = layer.iVideoHeight = format.height;
  settings.iTargetBitrate = layer.iSpatialBitrate = layer.iMaxSpatialBitrate = bitrate;
  settings.fMaxFrameRate = layer.fFrameRate = format.frames_per_second;
  settings.iRCMode = RC_BITRATE_MODE;
  settings.iTemporalLayerNum = settings.iSpatialLayerNum = 1;
  settings.uiIntraPeriod = SECONDS_BETWEEN_KEY_FRAMES * format.frames_per_second;
  settings.iMultipleThreadIdc = std::clamp(std::thread::hardware_concurrency(), 2u, 8u);
  settings.iMinQp = 0;
  settings.iMaxQp = 51;
  settings.bEnableFrameSkip = settings.bEnableSceneChangeDetect = true;
  settings.bEnableAdaptiveQuant = settings.bEnableBackgroundDetection = true;
  settings.bEnableDenoise = settings.bEnableLongTermReference = false;
  settings.iLtrMarkPeriod = 30;
  settings.iComplexityMode = LOW_COMPLEXITY;
  settings.eSpsPpsIdStrategy = CONSTANT_ID;
  settings.iLoopFilterDisableIdc = 0;
  layer.sSliceArgument.uiSliceMode = SM_SINGLE_SLICE;
}

Result<video::EncodedFrame> frame_of(const SFrameBSInfo& output) {
  video::EncodedFrame frame{.is_key = output.eFrameType == videoFrameTypeIDR};
  if (output.eFrameType == videoFrameTypeSkip) return frame;
  for (const SLayerBSInfo& layer : std::span(output.sLayerInfo, output.iLayerNum)) {
    if (layer.iNalCount == 0) continue;
    if (!layer.pBsBuf) return std::unexpected(base::Error{"Screen video encoder returned an invalid NAL"});
    const size_t size = std::reduce(layer.pNalLengthInByte, layer.pNalLengthInByte + layer.iNalCount);
    if (frame.annex_b.size() + size > video::MOST_ENCODED_BYTES)
      return std::unexpected(base::Error{"Encoded screen frame exceeds the sharing limit; choose a lower quality"});
    frame.annex_b.append(reinterpret_cast<const char*>(layer.pBsBuf), size);
  }
  return frame;
}

}

SoftwareEncoder::SoftwareEncoder(ISVCEncoder* library, const VideoFormat& format)
    : library_(library, close), width_(format.width), height_(format.height) {}

Result<SoftwareEncoder> SoftwareEncoder::open(const VideoFormat& format, uint32_t bitrate) {
  const base::Error unavailable{"Screen video encoder is unavailable"};
  ISVCEncoder* library = nullptr;
  if (WelsCreateSVCEncoder(&library) != 0 || !library) return std::unexpected(unavailable);
  SoftwareEncoder encoder(library, format);

  int quiet = WELS_LOG_QUIET, input = videoFormatI420;
  library->SetOption(ENCODER_OPTION_TRACE_LEVEL, &quiet);
  SEncParamExt settings;
  library->GetDefaultParams(&settings);
  const uint32_t most = video::target_bitrate(format.width, format.height, format.frames_per_second);
  configure(settings, format, std::clamp(bitrate, video::LEAST_BITRATE, most));
  if (library->InitializeExt(&settings) != 0 || library->SetOption(ENCODER_OPTION_DATAFORMAT, &input) != 0)
    return std::unexpected(unavailable);
  return encoder;
}

Result<video::EncodedFrame> SoftwareEncoder::encode(std::span<const uint8_t> i420, bool wants_key_frame) {
  const size_t pixels = size_t(width_) * height_;
  assert(i420.size() == pixels * 3 / 2);
  uint8_t* const y = const_cast<uint8_t*>(i420.data());  // it only reads
  const SSourcePicture picture{.iColorFormat = videoFormatI420,
                               .iStride = {width_, width_ / 2, width_ / 2},
                               .pData = {y, y + pixels, y + pixels * 5 / 4},
                               .iPicWidth = width_,
                               .iPicHeight = height_};
  if (wants_key_frame) library_->ForceIntraFrame(true);
  SFrameBSInfo output{};
  if (library_->EncodeFrame(&picture, &output) != 0)
    return std::unexpected(base::Error{"Screen video encoding failed"});
  return frame_of(output);
}

}
