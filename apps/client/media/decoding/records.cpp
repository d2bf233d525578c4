#include "media/decoding/records.h"

#include <algorithm>
#include <utility>

#include "base/text/utf8.h"

namespace decoding {
namespace {

// True: the answer itself follows.
template <class T> bool put_outcome(Wire& wire, const Result<T>& answer) {
  wire.put(answer.has_value());
  if (!answer) wire.put_list(answer.error().text);
  return answer.has_value();
}

std::optional<base::Error> take_error(Wire& wire) {
  constexpr size_t LONGEST = 1000;
  if (wire.take<uint8_t>() || wire.is_broken()) return {};
  return base::Error{text::make_utf8(wire.take_list<std::string>(LONGEST))};
}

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

}
