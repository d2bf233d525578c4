#include <utility>

#include "media_files/input.h"
#include "media_files/module.h"

extern "C" {
#include <libswresample/swresample.h>
}

namespace media_files {
namespace {

using std::chrono::microseconds;

struct ReleaseResampler {
  void operator()(SwrContext* resampler) const { swr_free(&resampler); }
};

class FileSound : public SoundReader {
 public:
  FileSound(std::unique_ptr<Input> input, SoundForm form) : input_(std::move(input)), form_(form) {
    if (input_->format->duration > 0) duration = microseconds(input_->format->duration);
  }

  Result<std::optional<SoundPiece>> next() override {
    const auto read = input_->next();
    if (!read) return std::unexpected(read.error());
    if (!*read) return std::nullopt;
    SoundPiece piece{.time = microseconds(input_->time().value_or(expected_))};
    if (auto converted = convert(*input_->frame, piece.samples); !converted) return std::unexpected(converted.error());
    expected_ = piece.time.count() + int64_t(piece.samples.size()) / form_.channels * 1'000'000 / form_.rate;
    return piece;
  }

  Result<void> seek(microseconds time) override {
    expected_ = time.count();
    return input_->seek(time.count());
  }

 private:
  // The format of the samples may change in the middle of a file.
  Result<void> prepare(const AVFrame& frame) {
    const Arrival arrival{frame.format, frame.sample_rate, frame.ch_layout.nb_channels};
    if (resampler_ && arrival == prepared_for_) return {};
    AVChannelLayout from{}, to{};
    av_channel_layout_default(&to, form_.channels);
    if (frame.ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
      av_channel_layout_default(&from, frame.ch_layout.nb_channels);
    else
      av_channel_layout_copy(&from, &frame.ch_layout);
    SwrContext* made = nullptr;
    int code = swr_alloc_set_opts2(&made, &to, AV_SAMPLE_FMT_FLT, form_.rate, &from, AVSampleFormat(frame.format),
                                   frame.sample_rate, 0, nullptr);
    resampler_.reset(made);
    if (code >= 0) code = swr_init(made);
    av_channel_layout_uninit(&from);
    if (code < 0) {
      resampler_.reset();
      return std::unexpected(error_of(code));
    }
    prepared_for_ = arrival;
    return {};
  }

  Result<void> convert(const AVFrame& frame, std::vector<float>& samples) {
    constexpr int LOWEST_RATE = 1000;  // with fewer samples, a small file would become very much sound
    if (frame.sample_rate < LOWEST_RATE) return std::unexpected(base::Error{"the sound has too few samples a second"});
    if (auto prepared = prepare(frame); !prepared) return prepared;
    const int most = swr_get_out_samples(resampler_.get(), frame.nb_samples);
    if (most < 0) return std::unexpected(error_of(most));
    samples.resize(size_t(most) * size_t(form_.channels));
    auto* to = reinterpret_cast<uint8_t*>(samples.data());
    const int count =
        swr_convert(resampler_.get(), &to, most, const_cast<const uint8_t**>(frame.extended_data), frame.nb_samples);
    if (count < 0) return std::unexpected(error_of(count));
    samples.resize(size_t(count) * size_t(form_.channels));
    return {};
  }

  struct Arrival {
    int format = 0, rate = 0, channels = 0;
    bool operator==(const Arrival&) const = default;
  };

  std::unique_ptr<Input> input_;
  SoundForm form_;
  std::unique_ptr<SwrContext, ReleaseResampler> resampler_;
  Arrival prepared_for_;
  int64_t expected_ = 0;  // time of the next piece, if the file doesn't say it
};

Result<std::unique_ptr<SoundReader>> make_reader(Result<std::unique_ptr<Input>> input, SoundForm form) {
  if (!input) return std::unexpected(input.error());
  return std::make_unique<FileSound>(std::move(*input), form);
}

}

namespace in_module {

Result<std::unique_ptr<SoundReader>> open_sound(std::string_view file, SoundForm form) {
  return make_reader(Input::open_file(file, AVMEDIA_TYPE_AUDIO), form);
}

Result<std::unique_ptr<SoundReader>> open_sound_from(Source& source, SoundForm form) {
  return make_reader(Input::open_source(source, AVMEDIA_TYPE_AUDIO), form);
}

}

}
