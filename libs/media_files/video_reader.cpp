#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "media_files/input.h"
#include "media_files/module.h"

extern "C" {
#include <libavutil/display.h>
#include <libswscale/swscale.h>
}

namespace media_files {
namespace {

using std::chrono::microseconds;

// Most decoders keep that many pictures at most, because later ones refer to them or threads work on them.
constexpr size_t PICTURES_KEPT = 12;

struct ReleaseScaler {
  void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};

// Files often don't say which colour matrix they use. Small ones usually have that of old television.
int colour_matrix(const AVFrame& frame) {
  switch (frame.colorspace) {
  case AVCOL_SPC_UNSPECIFIED:
    return frame.width <= 1024 && frame.height <= 576 ? SWS_CS_ITU601 : SWS_CS_ITU709;
  case AVCOL_SPC_BT709:
  case AVCOL_SPC_SMPTE240M:
    return SWS_CS_ITU709;
  case AVCOL_SPC_BT2020_NCL:
  case AVCOL_SPC_BT2020_CL:
    return SWS_CS_BT2020;
  default:
    return SWS_CS_ITU601;
  }
}

void cut_to_width(imaging::Picture& picture, uint32_t width) {
  if (width == picture.width) return;
  const size_t row_size = size_t(width) * 4;
  for (uint32_t y = 1; y < picture.height; ++y)
    std::memmove(picture.rgba.data() + y * row_size, picture.row(y), row_size);
  picture.width = width;
  picture.rgba.resize(row_size * picture.height);
}

// How often to turn the picture clockwise. Phones record as their sensor is mounted, and note how they were held.
int quarter_turns(const AVStream& stream) {
#if LIBAVCODEC_VERSION_MAJOR < 61
  const uint8_t* matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
#else
  const AVCodecParameters& codec = *stream.codecpar;
  const auto* data =
      av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, AV_PKT_DATA_DISPLAYMATRIX);
  const uint8_t* matrix = data ? data->data : nullptr;
#endif
  const double degrees = matrix ? -av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix)) : 0;
  return std::isfinite(degrees) ? int(std::lround(degrees / 90) + 4) % 4 : 0;
}

imaging::Picture turned(imaging::Picture from, int quarters) {
  if (quarters == 0) return from;
  const bool is_sideways = quarters % 2 == 1;
  imaging::Picture to(is_sideways ? from.height : from.width, is_sideways ? from.width : from.height);
  for (uint32_t y = 0; y < to.height; ++y)
    for (uint32_t x = 0; x < to.width; ++x) {
      const uint32_t along = is_sideways ? y : x, across = is_sideways ? x : y;
      const uint32_t column = quarters == 1 ? along : from.width - 1 - along;
      const uint32_t row = quarters == 3 ? across : from.height - 1 - across;
      std::memcpy(to.row(y) + x * 4, from.row(row) + column * 4, 4);
    }
  return to;
}

class FileReader : public VideoReader {
 public:
  FileReader(std::unique_ptr<Input> input, Bounds bounds)
      : input_(std::move(input)), bounds_(bounds), quarter_turns_(quarter_turns(input_->stream())) {
    if (quarter_turns_ % 2 == 1) std::swap(bounds_.width, bounds_.height);
    if (input_->format->duration > 0) duration = microseconds(input_->format->duration);
    if (input_->stream().nb_frames > 0) frame_count = uint64_t(input_->stream().nb_frames);
    memory = PICTURES_KEPT * picture_size(*input_->decoder);
  }

  Result<std::optional<VideoFrame>> next(bool wanted) override {
    const auto read = input_->next();
    if (!read) return std::unexpected(read.error());
    if (!*read) return std::nullopt;
    const AVFrame& frame = *input_->frame;
    VideoFrame result{.time = microseconds(input_->time().value_or(0))};
    constexpr microseconds ROUNDING{20'000};
    if (!wanted || result.time + ROUNDING < sought_) return result;
    result.picture = convert(frame);
    if (result.picture.rgba.empty()) return std::unexpected(base::Error{"the video's pictures can't be converted"});
    return result;
  }

  Result<void> seek(microseconds time) override {
    sought_ = time;
    return input_->seek(time.count());
  }

 private:
  imaging::Picture convert(const AVFrame& frame) {
    const float scale =
        std::min({1.f, float(bounds_.width) / float(frame.width), float(bounds_.height) / float(frame.height)});
    const auto side = [&](int length) { return std::max(1u, uint32_t(float(length) * scale)); };
    const uint32_t width = side(frame.width), height = side(frame.height);
    const auto format = AVPixelFormat(frame.format);
    scaler_.reset(sws_getCachedContext(scaler_.release(), frame.width, frame.height, format, int(width), int(height),
                                       AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr));
    if (!scaler_) return {};
    constexpr int NEUTRAL = 1 << 16;
    const int* matrix = sws_getCoefficients(colour_matrix(frame));
    sws_setColorspaceDetails(scaler_.get(), matrix, frame.color_range == AVCOL_RANGE_JPEG, matrix, 1, 0, NEUTRAL,
                             NEUTRAL);
    // The scaler works on blocks of pixels. If a row ends within a block, it leaves out the end, or writes beyond it.
    constexpr uint32_t BLOCK = 16;
    imaging::Picture picture{(width + BLOCK - 1) / BLOCK * BLOCK, height};
    constexpr int PLANES = 4;  // the scaler reads that many, whatever the format
    uint8_t* const rows[PLANES] = {picture.rgba.data()};
    const int stride[PLANES] = {int(picture.width) * 4};
    sws_scale(scaler_.get(), frame.data, frame.linesize, 0, frame.height, rows, stride);
    cut_to_width(picture, width);
    return turned(std::move(picture), quarter_turns_);
  }

  std::unique_ptr<Input> input_;
  Bounds bounds_;  // of the picture before it is turned
  int quarter_turns_;
  microseconds sought_{};
  std::unique_ptr<SwsContext, ReleaseScaler> scaler_;
};

Result<std::unique_ptr<VideoReader>> make_reader(Result<std::unique_ptr<Input>> input, Bounds bounds) {
  if (!input) return std::unexpected(input.error());
  return std::make_unique<FileReader>(std::move(*input), bounds);
}

}

namespace in_module {

Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds bounds) {
  return make_reader(Input::open_file(file, AVMEDIA_TYPE_VIDEO), bounds);
}

Result<std::unique_ptr<VideoReader>> open_video_from(Source& source, Bounds bounds) {
  return make_reader(Input::open_source(source, AVMEDIA_TYPE_VIDEO), bounds);
}

}

}
