#include "media/decoding/call_video.h"

#include <utility>

#include "media/decoding/helper.h"

namespace decoding {
namespace {

class CallVideo final : public voice::video::H264Decoder {
 public:
  explicit CallVideo(std::stop_token ending) : on_end_(std::move(ending), [this] { helper_.stop(); }) {}

  Result<void> decode(std::string_view annex_b, const PictureSink& sink) override {
    if (!wire_) return std::unexpected(wire_.error());
    Wire& wire = **wire_;
    wire.put_list(annex_b);
    wire.pass_turn();
    wire.wait_for_turn();
    const auto picture = take_call_picture(wire);
    if (wire.is_broken()) return std::unexpected(base::Error{"the video's decoder has ended"});
    if (!picture) return std::unexpected(picture.error());
    return *picture ? sink(**picture) : Result<void>();
  }

 private:
  Helper helper_;  // of its own: it kills the decoder, whatever that is doing
  const Result<std::unique_ptr<Wire>> wire_ = helper_.call_decoder();
  const std::stop_callback<std::function<void()>> on_end_;
};

}

std::unique_ptr<voice::video::H264Decoder> open_call_video(std::stop_token ending) {
  return std::make_unique<CallVideo>(std::move(ending));
}

}
