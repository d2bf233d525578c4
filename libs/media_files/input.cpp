#include "media_files/input.h"

#include <algorithm>
#include <cstring>
#include <vector>

extern "C" {
#include <libavutil/imgutils.h>
}

namespace media_files {
namespace {

// Formats that people send in chats. Playlists and the like aren't allowed, since they name other files.
constexpr char FORMATS[] = "mov,mp4,m4a,3gp,3g2,mj2,matroska,webm,avi,ogg,mp3,wav,flac,aac,asf,mpegts,mpeg,flv";

// Many films have their index at the end. Once it is read, a host that only sends whole files can't go back to the
// pictures, and reading would wait for them forever.
bool has_passed_its_start(AVFormatContext* opened) {
  if (opened->pb->seekable || !std::string_view(opened->iformat->name).starts_with("mov")) return false;
  return std::ranges::any_of(std::span(opened->streams, opened->nb_streams), [&](AVStream* stream) {
    const AVIndexEntry* const first = avformat_index_get_entry(stream, 0);
    return first && first->pos < avio_tell(opened->pb);
  });
}

constexpr int64_t SIZE_4K = 4096 * 2304, SIZE_8K = 8192 * 4352;

// Notes a lack of memory, since decoders ignore it and leave out the picture.
int give_picture(AVCodecContext* decoder, AVFrame* frame, int flags) {
  const int code = avcodec_default_get_buffer2(decoder, frame, flags);
  if (code == AVERROR(ENOMEM)) *static_cast<std::atomic<bool>*>(decoder->opaque) = true;
  return code;
}

class Memory : public Source {
 public:
  explicit Memory(std::string_view bytes) : bytes_(bytes) {}
  Result<size_t> read(uint64_t place, std::span<char> into) override {
    return bytes_.copy(into.data(), into.size(), std::min<size_t>(place, bytes_.size()));
  }
  std::optional<uint64_t> size() override { return bytes_.size(); }

 private:
  const std::string_view bytes_;
};

// If only the sound is wanted, only these decoders are allowed. Otherwise FFmpeg would also decode the first pictures
// of the other streams.
std::string names_of_sound_decoders() {
  std::string names;
  void* place = nullptr;
  while (const AVCodec* codec = av_codec_iterate(&place))
    if (codec->type == AVMEDIA_TYPE_AUDIO && av_codec_is_decoder(codec)) names.append(codec->name).append(",");
  return names;
}

// Limits the size of pictures, since finding the streams' details decodes the first ones.
int probe_streams(AVFormatContext* opened, int64_t most_pixels) {
  std::vector<AVDictionary*> options(opened->nb_streams);
  for (AVDictionary*& each : options) av_dict_set_int(&each, "max_pixels", most_pixels, 0);
  const int code = avformat_find_stream_info(opened, options.data());
  for (AVDictionary*& each : options) av_dict_free(&each);
  return code;
}

}

base::Error error_of(int code) {
  char text[AV_ERROR_MAX_STRING_SIZE] = {};
  av_strerror(code, text, sizeof text);
  return {text};
}

size_t picture_size(const AVCodecContext& decoder) {
  const int bytes = av_image_get_buffer_size(decoder.pix_fmt, decoder.width, decoder.height, 1);
  const int movement = decoder.width * decoder.height / 2;  // motion data
  return size_t(std::max(bytes, 0) + std::max(movement, 0));
}

Input::Input() : frame(av_frame_alloc()), packet_(av_packet_alloc()) {
  av_log_set_level(AV_LOG_QUIET);
  constexpr size_t MOST_AT_ONCE = 256 << 20;  // a picture of 64 megapixels takes less
  av_max_alloc(MOST_AT_ONCE);
}

Input::~Input() {
  decoder.reset();
  format.reset();
  if (own_io_) av_freep(&own_io_->buffer);
  avio_context_free(&own_io_);
}

Result<std::unique_ptr<Input>> Input::open_file(std::string_view bytes, AVMediaType kind) {
  std::unique_ptr<Input> input(new Input);
  input->own_source_ = std::make_unique<Memory>(bytes);
  input->source_ = input->own_source_.get();
  // Files in memory are decoded without the user asking for it, so the limit for their pictures is lower.
  if (auto opened = input->open(kind, SIZE_4K); !opened) return std::unexpected(opened.error());
  return input;
}

Result<std::unique_ptr<Input>> Input::open_source(Source& source, AVMediaType kind) {
  std::unique_ptr<Input> input(new Input);
  input->source_ = &source;
  if (auto opened = input->open(kind, SIZE_8K); !opened) return std::unexpected(opened.error());
  return input;
}

base::Error Input::failure(int code) const {
  return source_failure_.value_or(error_of(code));
}

void Input::make_io() {
  const auto read = [](void* opaque, uint8_t* to, int size) {
    auto& self = *static_cast<Input*>(opaque);
    const auto count = self.source_->read(self.at_, {reinterpret_cast<char*>(to), size_t(size)});
    if (!count) {
      self.source_failure_ = count.error();
      return AVERROR(EIO);
    }
    self.at_ += *count;
    return *count ? int(*count) : AVERROR_EOF;
  };
  const auto seek = [](void* opaque, int64_t offset, int from) -> int64_t {
    auto& self = *static_cast<Input*>(opaque);
    const auto size = int64_t(self.source_->size().value_or(0));
    if (from & AVSEEK_SIZE) return size;
    if (from == SEEK_CUR) offset += int64_t(self.at_);
    if (from == SEEK_END) offset += size;
    if (offset < 0 || offset > size) return AVERROR(EINVAL);
    self.at_ = uint64_t(offset);
    return offset;
  };
  constexpr int BUFFER = 32 << 10;
  own_io_ = avio_alloc_context(static_cast<unsigned char*>(av_malloc(BUFFER)), BUFFER, 0, this, read, nullptr,
                               source_->size() ? +seek : nullptr);
}

Result<void> Input::open(AVMediaType kind, int64_t most_pixels) {
  make_io();
  AVFormatContext* opened = avformat_alloc_context();
  opened->pb = own_io_;
  // An MP3 file has no index. Exact seeking would read, and so download, everything before the place.
  if (!own_source_) opened->flags |= AVFMT_FLAG_FAST_SEEK;
  AVDictionary* options = nullptr;
  av_dict_set(&options, "protocol_whitelist", "none", 0);
  av_dict_set(&options, "format_whitelist", FORMATS, 0);
  if (kind == AVMEDIA_TYPE_AUDIO) av_dict_set(&options, "codec_whitelist", names_of_sound_decoders().c_str(), 0);
  int code = avformat_open_input(&opened, nullptr, nullptr, &options);  // frees `opened` if it fails
  av_dict_free(&options);
  if (code < 0) return std::unexpected(failure(code));
  format.reset(opened);
  if (has_passed_its_start(opened)) return std::unexpected(base::Error{"the server sends it only as a whole"});
  code = probe_streams(opened, most_pixels);
  if (code < 0) return std::unexpected(failure(code));

  const AVCodec* codec = nullptr;
  stream_number = av_find_best_stream(opened, kind, -1, -1, &codec, 0);
  if (stream_number < 0) return std::unexpected(error_of(stream_number));
  for (unsigned i = 0; i < opened->nb_streams; ++i)
    if (int(i) != stream_number) opened->streams[i]->discard = AVDISCARD_ALL;
  find_start();
  return open_decoder(*codec, most_pixels);
}

Result<void> Input::open_decoder(const AVCodec& codec, int64_t most_pixels) {
  decoder.reset(avcodec_alloc_context3(&codec));
  avcodec_parameters_to_context(decoder.get(), stream().codecpar);
  constexpr int SMALL = 1280 * 720, MOST_THREADS = 4;
  // Each thread keeps pictures of its own, which takes too much memory for files that are decoded without the user
  // asking for it.
  decoder->thread_count = own_source_ || decoder->width * decoder->height <= SMALL ? 1 : MOST_THREADS;
  // For large pictures, the threads share one picture instead.
  constexpr size_t LARGE = 20 << 20;
  if (picture_size(*decoder) > LARGE) {
    decoder->thread_type = FF_THREAD_SLICE;
    if (codec.id == AV_CODEC_ID_AV1) decoder->thread_count = 1;  // its threads can't share a picture
  }
  decoder->max_pixels = most_pixels;
  decoder->get_buffer2 = give_picture;
  decoder->opaque = &lacks_memory_;
#if FF_API_THREAD_SAFE_CALLBACKS  // later versions always do this
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wdeprecated-declarations"
  decoder->thread_safe_callbacks = 1;
#pragma clang diagnostic pop
#endif
  if (const int code = avcodec_open2(decoder.get(), &codec, nullptr); code < 0) return std::unexpected(error_of(code));
  return {};
}

// If there are pictures, the sound's times are relative to the first one. Otherwise the two would drift apart.
void Input::find_start() {
  const int picture = av_find_best_stream(format.get(), AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
  const bool moves = picture >= 0 && !(format->streams[picture]->disposition & AV_DISPOSITION_ATTACHED_PIC);
  const AVStream& first = *format->streams[moves ? picture : stream_number];
  if (first.start_time != AV_NOPTS_VALUE) start_ = av_rescale_q(first.start_time, first.time_base, AV_TIME_BASE_Q);
}

std::optional<int64_t> Input::time() const {
  if (frame->best_effort_timestamp == AV_NOPTS_VALUE) return {};
  return av_rescale_q(frame->best_effort_timestamp, stream().time_base, AV_TIME_BASE_Q) - start_;
}

Result<bool> Input::next() {
  while (true) {
    const int code = avcodec_receive_frame(decoder.get(), frame.get());
    if (lacks_memory_) return std::unexpected(error_of(AVERROR(ENOMEM)));
    if (code == 0) return true;
    if (code == AVERROR_EOF) return false;
    if (code != AVERROR(EAGAIN)) return std::unexpected(error_of(code));
    const int read = drained_ ? AVERROR_EOF : av_read_frame(format.get(), packet_.get());
    if (read < 0) {
      if (source_failure_) return std::unexpected(*source_failure_);
      // The file ends early. What there is of it is shown.
      drained_ = true;
      avcodec_send_packet(decoder.get(), nullptr);
      continue;
    }
    // A damaged packet only loses its own picture. The next key frame repairs the following ones.
    const int sent = packet_->stream_index == stream_number ? avcodec_send_packet(decoder.get(), packet_.get()) : 0;
    av_packet_unref(packet_.get());
    if (sent == AVERROR(ENOMEM)) return std::unexpected(error_of(sent));
  }
}

Result<void> Input::seek(int64_t microseconds) {
  const int64_t time = av_rescale_q(std::max<int64_t>(microseconds, 0) + start_, AV_TIME_BASE_Q, stream().time_base);
  const int code = avformat_seek_file(format.get(), stream_number, INT64_MIN, time, time, 0);
  if (code < 0) return std::unexpected(error_of(code));
  avcodec_flush_buffers(decoder.get());
  drained_ = false;
  return {};
}

}
