#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>

#include "base/result.h"
#include "drawcore/textures.h"
#include "media_files/sound_reader.h"
#include "media_files/video_reader.h"

// What plays, be it a film's pictures or a sound, has a decoder of its own for as long as it does (apps/decoder/film.h
// is the other side), with memory of the budget of all that others have posted. The file comes piece by piece.
namespace decoding {

struct ShownPicture {
  std::chrono::microseconds time{};
  std::shared_ptr<const drawcore::RgbaImage> image;  // null: nobody wanted it
};

// As media_files::VideoReader, but for what the screen takes.
class PictureReader {
 public:
  virtual ~PictureReader() = default;
  virtual Result<std::optional<ShownPicture>> next(bool wanted = true) = 0;  // none: the end
  virtual Result<void> seek(std::chrono::microseconds) = 0;

  std::optional<std::chrono::microseconds> duration;
};

// They wait for their memory. The source must stay until the reader goes.
Result<std::unique_ptr<PictureReader>> open_video(media_files::Source&, media_files::Bounds);
Result<std::unique_ptr<media_files::SoundReader>> open_sound(media_files::Source&, media_files::SoundForm);

// The client's side of the talk.
struct FilmOrder {
  bool is_sound = false;
  media_files::Bounds bounds;  // of pictures
  media_files::SoundForm form;
  std::optional<uint64_t> size;  // of the file, if any place in it can be asked for
  size_t memory = 0;             // that the decoder has
};

struct FilmStep {
  std::optional<std::chrono::microseconds> sought;  // none: the next picture or piece
  bool is_wanted = true;
};

// The decoder's: what follows is its answer, or which bytes of the file it needs before.
enum class FilmTurn : uint8_t { Answer, NeedsBytes, NeedsMemory };

}
