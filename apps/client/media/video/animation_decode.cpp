#include "media/video/animation_decode.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

#include "imaging/decode.h"
#include "imaging/lottie/document.h"
#include "imaging/resize.h"
#include "media/address_forms.h"
#include "media/net_images/decoders.h"
#include "media_files/video_reader.h"

namespace video {
namespace {

constexpr uint64_t PACKED_FROM = 16384;              // pixels of a frame
constexpr uint64_t MOST_PIXELS = uint64_t(3) << 30;  // of all frames together: some seconds of work
constexpr size_t MOST_BYTES = 32 << 20;              // of one animation; later frames are left out

base::Error error(const char* text) {
  return {text};
}

std::shared_ptr<const drawcore::RgbaImage> fit(const imaging::Picture& picture, const SizeCaps& caps) {
  const float scale = std::min(float(caps.width) / float(picture.width), float(caps.height) / float(picture.height));
  if (scale >= 1) return net_images::to_image(picture);
  const auto side = [&](uint32_t length) { return std::max(1u, uint32_t(float(length) * scale)); };
  return net_images::to_image(imaging::resized(picture, side(picture.width), side(picture.height)));
}

// Keeps every nth frame, and shows it for the time of the frames left out after it, too.
class FrameCollector {
 public:
  explicit FrameCollector(uint64_t stride) : stride_(stride) {}

  bool wants(uint64_t number) const { return number % stride_ == 0 && writer_.byte_size() < MOST_BYTES; }
  bool wants_next() const { return wants(next_); }
  void skip(uint64_t milliseconds) {
    ++next_;
    delays_.back() += milliseconds;
  }
  void push(std::shared_ptr<const drawcore::RgbaImage> image, uint64_t milliseconds) {
    ++next_;
    delays_.push_back(milliseconds);
    if (image->pixels.size() < PACKED_FROM)
      images_.push_back(std::move(image));
    else
      writer_.push(encode_yuv_frame(*image));
  }

  Result<std::shared_ptr<Animation>> finish(uint64_t most_frames) {
    if (delays_.empty()) return std::unexpected(error("no frames"));
    const uint64_t step = (delays_.size() + most_frames - 1) / most_frames;
    auto animation = std::make_shared<Animation>();
    uint64_t end = 0;
    for (size_t i = 0; i < delays_.size(); ++i) {
      end += delays_[i];
      if (i % step == step - 1 || i + 1 == delays_.size()) animation->ends.push_back(end);
    }
    for (size_t i = 0; i < images_.size(); i += step) animation->images.push_back(images_[i]);
    if (writer_.size()) {
      animation->store = std::make_unique<FrameStore>(writer_.take());
      if (step > 1) animation->store = std::make_unique<FrameStore>(animation->store->every(step));
    }
    return animation;
  }

 private:
  uint64_t stride_, next_ = 0;
  std::vector<uint64_t> delays_;
  std::vector<std::shared_ptr<const drawcore::RgbaImage>> images_;
  FrameWriter writer_;
};

// One frame in this many is kept: all of a short animation. Long ones are thinned out while they are read.
uint64_t stride(uint64_t count, const SizeCaps& caps) {
  return std::max<uint64_t>(1, (std::min(count, caps.frames * 3) + caps.frames - 1) / caps.frames);
}

// Delays too short for any screen are mistakes of old programs, and become longer.
uint64_t shown_for(uint32_t milliseconds, bool gif) {
  if (gif) return milliseconds < 11 ? 100 : milliseconds;
  return milliseconds < 17 ? 16 : milliseconds;
}

Result<std::shared_ptr<Animation>> decode_frames(std::string_view file, const SizeCaps& caps) {
  const auto source = imaging::open_animation(file);
  if (!source) return std::unexpected(source.error());
  const bool gif = imaging::format_of(file) == imaging::Format::Gif;
  const uint64_t most_read = caps.frames * 3;
  const uint64_t announced = std::min<uint64_t>((*source)->frame_count.value_or(0), most_read);
  FrameCollector frames(stride(announced, caps));
  for (uint64_t read = 0; read < most_read; ++read) {
    const auto frame = (*source)->next();
    if (!frame) return std::unexpected(frame.error());
    if (!*frame) break;
    const auto& [picture, milliseconds] = **frame;
    if (uint64_t(picture->width) * picture->height * std::max(announced, read + 1) > MOST_PIXELS)
      return std::unexpected(error("the animation is too big to show"));
    if (frames.wants_next())
      frames.push(fit(*picture, caps), shown_for(milliseconds, gif));
    else
      frames.skip(shown_for(milliseconds, gif));
  }
  return frames.finish(caps.frames);
}

Result<std::shared_ptr<Animation>> decode_still(std::string_view file, const SizeCaps& caps) {
  const auto picture = imaging::decode(file);
  if (!picture) return std::unexpected(picture.error());
  auto animation = std::make_shared<Animation>();
  animation->images = {fit(*picture, caps)};
  animation->ends = {1000};
  return animation;
}

// Most of the service's GIFs are really videos without sound. A frame is shown until the time of the next.
Result<std::shared_ptr<Animation>> decode_video(std::string_view file, const SizeCaps& caps) {
  constexpr uint64_t SHORTEST = 10, ONLY_FRAME = 100;
  const auto video = media_files::open_video(file, {uint32_t(caps.width), uint32_t(caps.height)});
  if (!video) return std::unexpected(video.error());
  const uint64_t most_read = caps.frames * 3;
  FrameCollector frames(stride((*video)->frame_count.value_or(0), caps));
  std::optional<media_files::VideoFrame> before;
  uint64_t milliseconds = ONLY_FRAME;
  const auto add = [&] {
    if (!before) return;
    if (frames.wants_next())
      frames.push(net_images::to_image(before->picture), milliseconds);
    else
      frames.skip(milliseconds);
  };
  for (uint64_t read = 0; read < most_read; ++read) {
    auto frame = (*video)->next(frames.wants(read));
    if (!frame) return std::unexpected(frame.error());
    if (!*frame) break;
    if (before) {
      const auto shown = std::chrono::round<std::chrono::milliseconds>((*frame)->time - before->time).count();
      milliseconds = std::max(uint64_t(std::max<int64_t>(shown, 0)), SHORTEST);
    }
    add();
    before = std::move(**frame);
  }
  if (!before) return std::unexpected(error("no frames decoded"));
  add();
  return frames.finish(caps.frames);
}

// How large a sticker is drawn, and whether only once: "160", "160,still".
struct StickerSize {
  uint32_t side = 160;
  bool still = false;
};

StickerSize sticker_size(std::string_view key) {
  constexpr std::string_view MARK = "#lottie=";
  StickerSize size;
  const size_t at = key.rfind(MARK);
  if (at == key.npos) return size;
  const std::string_view text = key.substr(at + MARK.size());
  const size_t comma = std::min(text.find(','), text.size());
  size.still = text.substr(comma) == ",still";
  if (const auto side = parse_count(text.substr(0, comma))) size.side = uint32_t(std::clamp<uint64_t>(*side, 16, 512));
  return size;
}

Result<std::shared_ptr<Animation>> draw_sticker(std::string_view key, std::string_view file) {
  using namespace std::chrono_literals;
  constexpr double MOST_FRAMES = 150, FRAMES_PER_SECOND = 30;
  const auto document = lottie::parse(file);
  if (!document) return std::unexpected(document.error());
  const StickerSize size = sticker_size(key);
  const double step = std::max(document->frame_rate / FRAMES_PER_SECOND, 1.);
  const double count = std::clamp(std::ceil((document->end - document->begin) / step), 1., MOST_FRAMES);

  FrameCollector frames(1);
  const auto give_up = std::chrono::steady_clock::now() + 10s;
  uint64_t end = 0;
  for (int i = 0; i < (size.still ? 1 : count); ++i) {
    const auto picture = lottie::render(*document, document->begin + i * step, size.side);
    if (!picture) return std::unexpected(picture.error());
    if (std::chrono::steady_clock::now() > give_up) return std::unexpected(error("could not draw the sticker"));
    const auto next = size.still ? 0 : uint64_t(std::lround((i + 1) * step / document->frame_rate * 1000));
    frames.push(net_images::to_image(*picture), next - std::exchange(end, next));
  }
  return frames.finish(uint64_t(MOST_FRAMES));
}

}

SizeCaps size_caps(std::string_view key, SizeCaps otherwise) {
  constexpr std::string_view EFFECT = "@effect=", THUMB = "@thumb=";
  const std::string_view fragment = key.substr(key.rfind('#') + 1);
  if (fragment.starts_with(EFFECT))
    if (const auto width = parse_count(fragment.substr(EFFECT.size())))
      return {std::clamp<uint64_t>(*width, 1, 640), 1100};

  if (const size_t at = fragment.rfind(THUMB); at != fragment.npos) {
    std::string_view size = fragment.substr(at + THUMB.size());
    while (size.ends_with('~')) size.remove_suffix(1);
    const size_t by = std::min(size.find('x'), size.size());
    const auto width = parse_count(size.substr(0, by));
    const auto height = by < size.size() ? parse_count(size.substr(by + 1)) : std::nullopt;
    if (width && height) return {std::clamp<uint64_t>(*width, 1, 400), std::clamp<uint64_t>(*height, 1, 400), 75};
  }
  return otherwise;
}

Result<std::shared_ptr<Animation>> decode_animation(std::string_view key, std::string_view file) {
  if (is_sticker(file)) return draw_sticker(key, file);
  switch (imaging::format_of(file)) {
  case imaging::Format::Gif:
    return decode_frames(file, size_caps(key, {400, 300}));
  case imaging::Format::WebP:
    return decode_frames(file, size_caps(key, {640, 1100}));
  case imaging::Format::Png: {
    const SizeCaps caps = size_caps(key, {640, 1100});
    return imaging::is_animated_png(file) ? decode_frames(file, caps) : decode_still(file, caps);
  }
  default:
    return decode_video(file, size_caps(key, {400, 300}));
  }
}

bool is_sticker(std::string_view file) {
  const size_t begin = file.find_first_not_of(" \t\r\n");
  return begin != file.npos && file[begin] == '{';
}

}
