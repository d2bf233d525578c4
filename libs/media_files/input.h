#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "media_files/source.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

// An opened file with the decoder of one of its streams. Only for the module's own files.
namespace media_files {

struct Release {
  void operator()(AVFormatContext* input) const { avformat_close_input(&input); }
  void operator()(AVCodecContext* decoder) const { avcodec_free_context(&decoder); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};
template <class T> using Owned = std::unique_ptr<T, Release>;

base::Error error_of(int code);

size_t picture_size(const AVCodecContext&);  // in bytes of the decoder's memory

class Input {
 public:
  static Result<std::unique_ptr<Input>> open_file(std::string_view bytes, AVMediaType);
  static Result<std::unique_ptr<Input>> open_source(Source&, AVMediaType);
  ~Input();

  const AVStream& stream() const { return *format->streams[stream_number]; }
  Result<bool> next();  // into `frame`; false: the end
  Result<void> seek(int64_t microseconds);
  std::optional<int64_t> time() const;  // of `frame`, in microseconds since the first picture or sound

  Owned<AVFormatContext> format;
  Owned<AVCodecContext> decoder;
  Owned<AVFrame> frame;

 private:
  Input();
  void make_io();
  Result<void> open(AVMediaType, int64_t most_pixels);
  Result<void> open_decoder(const AVCodec&, int64_t most_pixels);
  base::Error failure(int code) const;  // uses the source's own error if it failed
  void find_start();

  std::atomic<bool> lacks_memory_ = false;
  std::unique_ptr<Source> own_source_;
  Source* source_ = nullptr;
  std::optional<base::Error> source_failure_;
  uint64_t at_ = 0;
  AVIOContext* own_io_ = nullptr;
  Owned<AVPacket> packet_;
  int stream_number = 0;
  int64_t start_ = 0;  // in microseconds of the file
  bool drained_ = false;
};

}
