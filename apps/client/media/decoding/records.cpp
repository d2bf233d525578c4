#include "media/decoding/records.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/text/utf8.h"

namespace decoding {
namespace {

void put_pixels(Wire& wire, const drawcore::RgbaImage& image) {
  wire.put(image.width);
  wire.put(image.height);
  wire.put_list(image.pixels);
}

std::shared_ptr<const drawcore::RgbaImage> take_pixels(Wire& wire, size_t most) {
  auto image = std::make_shared<drawcore::RgbaImage>();
  image->width = wire.take<uint32_t>();
  image->height = wire.take<uint32_t>();
  image->pixels = wire.take_list<std::vector<drawcore::Colour>>(most);
  if (image->pixels.empty() || image->pixels.size() != uint64_t(image->width) * image->height) wire.give_up();
  return image;
}

void put_frame(Wire& wire, const video::StoredFrame& frame) {
  for (const uint32_t number : {frame.width, frame.height, frame.size, uint32_t(frame.delta)}) wire.put(number);
  wire.put_list(frame.packed);
}

video::StoredFrame take_frame(Wire& wire, size_t most_bytes) {
  video::StoredFrame frame;
  for (uint32_t* number : {&frame.width, &frame.height, &frame.size}) *number = wire.take<uint32_t>();
  frame.delta = wire.take<uint32_t>();
  frame.packed = wire.take_list<std::string>(most_bytes);
  return frame;
}

// Limited, so that calculating with it can't overflow.
std::chrono::microseconds take_time(Wire& wire) {
  constexpr std::chrono::microseconds LONGEST = std::chrono::years(1);
  return std::clamp(std::chrono::microseconds(wire.take<int64_t>()), -LONGEST, LONGEST);
}

template <class T> bool put_next(Wire& wire, const Result<std::optional<T>>& answer) {
  if (!put_outcome(wire, answer)) return false;
  wire.put(answer->has_value());
  return answer->has_value();
}

}

std::optional<base::Error> take_error(Wire& wire) {
  constexpr size_t LONGEST = 1000;
  if (wire.take<uint8_t>() || wire.is_broken()) return {};
  return base::Error{text::make_utf8(wire.take_list<std::string>(LONGEST))};
}

void put_job(Wire& wire, const Order& order, std::string_view key, std::string_view file) {
  wire.put(order);
  wire.put_list(key);
  wire.put_list(file);
}

Job take_job(Wire& wire) {
  Job job{.order = wire.take<Order>()};
  job.key = wire.take_view();
  job.file = wire.take_view();
  return job;
}

void put_answer(Wire& wire, const Result<Image>& answer) {
  if (!put_outcome(wire, answer)) return;
  wire.put(answer->colour.has_value());
  wire.put(answer->colour.value_or(std::array<uint8_t, 3>{}));
  put_pixels(wire, *answer->pixels);
}

void put_answer(Wire& wire, const Result<Animation>& answer) {
  if (!put_outcome(wire, answer)) return;
  const video::Animation& animation = **answer;
  wire.put_list(animation.ends);
  wire.put(animation.store != nullptr);
  for (const auto& image : animation.images) put_pixels(wire, *image);
  if (animation.store)
    for (const video::StoredFrame& frame : animation.store->frames()) put_frame(wire, frame);
}

void put_answer(Wire& wire, const Result<Picture>& answer) {
  if (!put_outcome(wire, answer)) return;
  wire.put(answer->width);
  wire.put(answer->height);
  wire.put_list(answer->rgba);
}

void put_answer(Wire& wire, const Result<Sound>& answer) {
  if (!put_outcome(wire, answer)) return;
  wire.put(answer->form);
  wire.put_list(answer->samples);
}

void put_answer(Wire& wire, const Result<void>& answer) {
  put_outcome(wire, answer);
}

void put_answer(Wire& wire, const Result<Duration>& answer) {
  if (put_next(wire, answer)) wire.put((*answer)->count());
}

void put_answer(Wire& wire, const Result<FilmPicture>& answer) {
  if (!put_next(wire, answer)) return;
  const auto& [time, picture] = **answer;
  wire.put(time.count());
  wire.put(picture.width);
  wire.put(picture.height);
  const auto* pixels = reinterpret_cast<const drawcore::Colour*>(picture.rgba.data());  // films have no transparency
  wire.put_list(std::span(pixels, picture.rgba.size() / sizeof *pixels));
}

void put_answer(Wire& wire, const Result<FilmSound>& answer) {
  if (!put_next(wire, answer)) return;
  wire.put((*answer)->time.count());
  wire.put_list((*answer)->samples);
}

void put_answer(Wire& wire, const Result<CallPicture>& answer) {
  if (!put_next(wire, answer)) return;
  wire.put((*answer)->width);
  wire.put((*answer)->height);
  for (const auto& plane : {(*answer)->y, (*answer)->u, (*answer)->v}) {
    wire.put(uint64_t(plane.stride));
    wire.put_list(plane.bytes);
  }
}

Result<Image> take_image(Wire& wire, size_t most_pixels) {
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  const bool has_colour = wire.take<uint8_t>();
  const auto colour = wire.take<std::array<uint8_t, 3>>();
  return Image{take_pixels(wire, most_pixels), has_colour ? std::optional(colour) : std::nullopt};
}

Result<Animation> take_animation(Wire& wire) {
  constexpr size_t MOST_FRAMES = 1000;
  size_t room = 64 << 20;  // bytes
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  auto animation = std::make_shared<video::Animation>();
  animation->ends = wire.take_list<std::vector<uint64_t>>(MOST_FRAMES);
  if (animation->ends.empty() || !std::ranges::is_sorted(animation->ends)) wire.give_up();
  const bool is_packed = wire.take<uint8_t>();
  std::vector<video::StoredFrame> frames;
  for (size_t i = 0; i < animation->ends.size() && !wire.is_broken(); ++i)
    if (is_packed) {
      frames.push_back(take_frame(wire, room));
      room -= frames.back().packed.size();
    } else {
      animation->images.push_back(take_pixels(wire, room / 4));
      room -= animation->images.back()->pixels.size() * 4;
    }
  if (is_packed && !video::fit_together(frames)) wire.give_up();
  if (is_packed) animation->store = std::make_unique<video::FrameStore>(std::move(frames));
  return animation;
}

Result<Picture> take_picture(Wire& wire) {
  constexpr size_t MOST_BYTES = 256 << 20;
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  Picture picture;
  picture.width = wire.take<uint32_t>();
  picture.height = wire.take<uint32_t>();
  picture.rgba = wire.take_list<std::vector<uint8_t>>(MOST_BYTES);
  if (picture.rgba.empty() || picture.rgba.size() != uint64_t(picture.width) * picture.height * 4) wire.give_up();
  return picture;
}

Result<Sound> take_sound(Wire& wire) {
  constexpr size_t MOST_SAMPLES = 4 << 20;
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  Sound sound{.form = wire.take<media_files::SoundForm>()};
  sound.samples = wire.take_list<std::vector<float>>(MOST_SAMPLES);
  const auto& [rate, channels] = sound.form;
  if (rate < 1 || rate > 192'000 || channels < 1 || channels > 8) wire.give_up();
  return sound;
}

Result<void> take_done(Wire& wire) {
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  return {};
}

Result<Duration> take_duration(Wire& wire) {
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  return wire.take<uint8_t>() ? Duration(take_time(wire)) : Duration();
}

Result<Duration> take_film_picture(Wire& wire, media_files::Bounds bounds, drawcore::RgbaImage& into) {
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  if (!wire.take<uint8_t>()) return std::nullopt;
  const auto time = take_time(wire);
  into.width = wire.take<uint32_t>();
  into.height = wire.take<uint32_t>();
  wire.take_list(into.pixels, size_t(bounds.width) * bounds.height);
  const uint32_t longest = std::max(bounds.width, bounds.height);  // the picture may have been rotated
  const bool fits = into.width <= longest && into.height <= longest;
  if (!fits || into.pixels.size() != size_t(into.width) * into.height) wire.give_up();
  return time;
}

Result<FilmSound> take_film_sound(Wire& wire) {
  constexpr size_t MOST_SAMPLES = 4 << 20;
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  if (!wire.take<uint8_t>()) return std::nullopt;
  media_files::SoundPiece piece{.time = take_time(wire)};
  piece.samples = wire.take_list<std::vector<float>>(MOST_SAMPLES);
  return piece;
}

Result<CallPicture> take_call_picture(Wire& wire) {
  if (auto error = take_error(wire)) return std::unexpected(std::move(*error));
  if (!wire.take<uint8_t>()) return std::nullopt;
  voice::video::DecodedPicture picture{.width = wire.take<uint32_t>(), .height = wire.take<uint32_t>()};
  for (auto* plane : {&picture.y, &picture.u, &picture.v}) {
    plane->stride = wire.take<uint64_t>();
    const std::string_view bytes = wire.take_view();
    plane->bytes = {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
  }
  return picture;
}

}
