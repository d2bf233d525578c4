#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"
#include "media/audio/soundboard_sound.h"
#include "media/decoding/wire.h"
#include "media/net_images/decoders.h"
#include "media/video/animation.h"
#include "media_files/sound_reader.h"
#include "media_files/video_reader.h"
#include "voice/video/h264_decoder.h"

// What the client asks of a decoding process, and its answers. The client checks every answer: the file may have taken
// the process over.
namespace decoding {

enum class Kind : uint8_t { Image, Poster, Animation, Picture, Sound };

struct Order {
  Kind kind{};
  bool with_colour = false;  // Image
  uint64_t most_pixels = 0;  // Image
};

// The first thing in an answer.
enum class Outcome : uint8_t {
  Done,
  DoneAndGone,  // the decoder ends; another one does the next job
  TooBig,       // only the amount of memory that the file needs follows
};

struct Job {
  Order order;
  std::string_view key, file;  // they point into the wire, until something new is put there
};
void put_job(Wire&, const Order&, std::string_view key, std::string_view file);
Job take_job(Wire&);

// True: the answer itself follows.
template <class T> bool put_outcome(Wire& wire, const Result<T>& answer) {
  wire.put(answer.has_value());
  if (!answer) wire.put_list(answer.error().text);
  return answer.has_value();
}
std::optional<base::Error> take_error(Wire&);

using Image = net_images::DecodedImage;
using Animation = std::shared_ptr<video::Animation>;
using Picture = imaging::Picture;
using Sound = audio::DecodedSound;

void put_answer(Wire&, const Result<Image>&);
void put_answer(Wire&, const Result<Animation>&);
void put_answer(Wire&, const Result<Picture>&);
void put_answer(Wire&, const Result<Sound>&);
Result<Image> take_image(Wire&, size_t most_pixels);
Result<Animation> take_animation(Wire&);
Result<Picture> take_picture(Wire&);
Result<Sound> take_sound(Wire&);

// For films and sounds. The first answer is the duration. Later, "none" means the end.
using Duration = std::optional<std::chrono::microseconds>;
using FilmPicture = std::optional<media_files::VideoFrame>;
using FilmSound = std::optional<media_files::SoundPiece>;

void put_answer(Wire&, const Result<void>&);
void put_answer(Wire&, const Result<Duration>&);
void put_answer(Wire&, const Result<FilmPicture>&);
void put_answer(Wire&, const Result<FilmSound>&);
Result<void> take_done(Wire&);
Result<Duration> take_duration(Wire&);
// Returns the picture's time; none: the end. The image has no pixels if the client didn't want it.
Result<Duration> take_film_picture(Wire&, media_files::Bounds, drawcore::RgbaImage& into);
Result<FilmSound> take_film_sound(Wire&);

// What became of a frame in a call. None: the decoder waits for more frames. The picture's pixels stay in the wire
// until something new is put there, so a decoder that was taken over can change them while they are read.
using CallPicture = std::optional<voice::video::DecodedPicture>;

void put_answer(Wire&, const Result<CallPicture>&);
Result<CallPicture> take_call_picture(Wire&);

}
