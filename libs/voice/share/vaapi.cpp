#include "voice/share/vaapi.h"

#include <cstring>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/hwcontext.h>
#include <libavutil/opt.h>
}

namespace voice::share::vaapi {
namespace {

constexpr int SECONDS_BETWEEN_KEY_FRAMES = 5;
const base::Error ENCODING_FAILED{"Hardware video encoding failed"}, DECODING_FAILED{"Hardware video decoding failed"};

struct Free {
  void operator()(AVBufferRef* buffer) const { av_buffer_unref(&buffer); }
  void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};
template <class T> using Owned = std::unique_ptr<T, Free>;

Owned<AVBufferRef> open_card(const char* path) {
  av_log_set_level(AV_LOG_QUIET);
  AVBufferRef* card = nullptr;
  av_hwdevice_ctx_create(&card, AV_HWDEVICE_TYPE_VAAPI, path, nullptr, 0);  // a failure leaves it null
  return Owned<AVBufferRef>(card);
}

Owned<AVBufferRef> make_surfaces(AVBufferRef& card, const VideoFormat& format) {
  Owned<AVBufferRef> surfaces(av_hwframe_ctx_alloc(&card));
  if (!surfaces) return {};
  auto& pool = *reinterpret_cast<AVHWFramesContext*>(surfaces->data);
  pool.format = AV_PIX_FMT_VAAPI;
  pool.sw_format = AV_PIX_FMT_NV12;
  pool.width = format.width;
  pool.height = format.height;
  return av_hwframe_ctx_init(surfaces.get()) == 0 ? std::move(surfaces) : nullptr;
}

class Encoder final : public HardwareEncoder {
 public:
  explicit Encoder(Owned<AVCodecContext> codec) : codec_(std::move(codec)) {}

  Result<std::string> encode(std::span<const uint8_t> nv12, bool wants_key_frame) override {
    const Owned<AVFrame> surface = upload(nv12);
    const Owned<AVPacket> packet(av_packet_alloc());
    if (!surface || !packet) return std::unexpected(ENCODING_FAILED);
    surface->pts = frames_submitted_++;
    surface->pict_type = wants_key_frame ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
    // An encoder that holds a picture back fails here too: the last one before the screen rests would never come.
    if (avcodec_send_frame(codec_.get(), surface.get()) != 0 || avcodec_receive_packet(codec_.get(), packet.get()) != 0)
      return std::unexpected(ENCODING_FAILED);
    return std::string(reinterpret_cast<const char*>(packet->data), packet->size);
  }

 private:
  Owned<AVFrame> upload(std::span<const uint8_t> nv12) const {
    Owned<AVFrame> picture(av_frame_alloc()), surface(av_frame_alloc());
    if (!picture || !surface || av_hwframe_get_buffer(codec_->hw_frames_ctx, surface.get(), 0) != 0) return {};
    picture->format = AV_PIX_FMT_NV12;
    picture->width = picture->linesize[0] = picture->linesize[1] = codec_->width;
    picture->height = codec_->height;
    picture->data[0] = const_cast<uint8_t*>(nv12.data());  // it only reads
    picture->data[1] = picture->data[0] + codec_->width * codec_->height;
    return av_hwframe_transfer_data(surface.get(), picture.get(), 0) == 0 ? std::move(surface) : nullptr;
  }

  const Owned<AVCodecContext> codec_;
  int64_t frames_submitted_ = 0;
};

class Decoder final : public video::H264Decoder {
 public:
  explicit Decoder(Owned<AVCodecContext> codec) : codec_(std::move(codec)) {}

  Result<void> decode(std::string_view annex_b, const PictureSink& sink) override {
    const Owned<AVPacket> packet(av_packet_alloc());
    const Owned<AVFrame> surface(av_frame_alloc());
    if (!packet || !surface || av_new_packet(packet.get(), annex_b.size()) != 0)
      return std::unexpected(DECODING_FAILED);
    std::memcpy(packet->data, annex_b.data(), annex_b.size());  // the decoder reads into a padding behind it
    if (avcodec_send_packet(codec_.get(), packet.get()) != 0) return std::unexpected(DECODING_FAILED);

    int outcome;
    while ((outcome = avcodec_receive_frame(codec_.get(), surface.get())) == 0)
      if (const auto shown = download(*surface, sink); !shown) return shown;
    if (outcome != AVERROR(EAGAIN)) return std::unexpected(DECODING_FAILED);
    return {};
  }

 private:
  static Result<void> download(const AVFrame& surface, const PictureSink& sink) {
    const Owned<AVFrame> picture(av_frame_alloc());
    if (!picture || surface.decode_error_flags != 0) return std::unexpected(DECODING_FAILED);
    picture->format = AV_PIX_FMT_NV12;
    if (av_hwframe_transfer_data(picture.get(), &surface, 0) != 0) return std::unexpected(DECODING_FAILED);
    const auto plane = [&](int index, size_t rows) {
      const size_t stride = picture->linesize[index];
      return video::Plane{{picture->data[index], stride * rows}, stride};
    };
    const uint32_t width = surface.width, height = surface.height;
    return sink(
        {.width = width, .height = height, .y = plane(0, height), .u = plane(1, (height + 1) / 2), .is_nv12 = true});
  }

  const Owned<AVCodecContext> codec_;
};

// Otherwise libavcodec would use software for what the card can't decode.
AVPixelFormat only_on_the_card(AVCodecContext*, const AVPixelFormat* offered) {
  while (*offered != AV_PIX_FMT_NONE && *offered != AV_PIX_FMT_VAAPI) ++offered;
  return *offered;
}

}

std::unique_ptr<HardwareEncoder> open_encoder(const char* path, const VideoFormat& format, uint32_t bitrate) {
  const AVCodec* kind = avcodec_find_encoder_by_name("h264_vaapi");
  const auto card = kind ? open_card(path) : nullptr;
  auto surfaces = card ? make_surfaces(*card, format) : nullptr;
  Owned<AVCodecContext> codec(surfaces ? avcodec_alloc_context3(kind) : nullptr);
  if (!codec) return {};

  codec->hw_frames_ctx = surfaces.release();
  codec->pix_fmt = AV_PIX_FMT_VAAPI;
  codec->width = format.width;
  codec->height = format.height;
  codec->framerate = {int(format.frames_per_second), 1};
  codec->time_base = av_inv_q(codec->framerate);
  codec->profile = FF_PROFILE_H264_MAIN;
  codec->bit_rate = codec->rc_max_rate = bitrate;  // equal: a constant rate
  codec->rc_buffer_size = bitrate / 2;
  codec->gop_size = SECONDS_BETWEEN_KEY_FRAMES * format.frames_per_second;
  codec->max_b_frames = 0;
  av_opt_set_int(codec->priv_data, "async_depth", 1, 0);
  av_opt_set_int(codec->priv_data, "sei", 0, 0);
  if (avcodec_open2(codec.get(), kind, nullptr) != 0) return {};
  return std::make_unique<Encoder>(std::move(codec));
}

std::unique_ptr<video::H264Decoder> open_decoder(const char* path) {
  const AVCodec* kind = avcodec_find_decoder(AV_CODEC_ID_H264);
  auto card = kind ? open_card(path) : nullptr;
  Owned<AVCodecContext> codec(card ? avcodec_alloc_context3(kind) : nullptr);
  if (!codec) return {};

  codec->hw_device_ctx = card.release();
  codec->get_format = only_on_the_card;
  codec->hwaccel_flags |= AV_HWACCEL_FLAG_ALLOW_PROFILE_MISMATCH;  // senders say Baseline and mean Constrained Baseline
  codec->flags |= AV_CODEC_FLAG_LOW_DELAY;
  codec->err_recognition = AV_EF_EXPLODE;
  codec->thread_count = 1;
  if (avcodec_open2(codec.get(), kind, nullptr) != 0) return {};
  return std::make_unique<Decoder>(std::move(codec));
}

}
