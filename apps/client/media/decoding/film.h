#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>

#include "base/result.h"
#include "drawcore/textures.h"
#include "media_files/sound_reader.h"
#include "media_files/video_reader.h"

// Decoding what plays: the pictures of a film, or a sound. Each has its own decoder process while it plays, whose
// memory counts towards the common budget (budget.h). The client sends it the file piece by piece. apps/decoder/film.h
// is the other side.
namespace decoding {

struct ShownPicture {
  std::chrono::microseconds time{};
  std::shared_ptr<const drawcore::RgbaImage> image;  // null: the caller didn't want it
};

// Like media_files::VideoReader, but with pictures that the screen can show.
class PictureReader {
 public:
  virtual ~PictureReader() = default;
  virtual Result<std::optional<ShownPicture>> next(bool wanted = true) = 0;  // none: the end
  virtual Result<void> seek(std::chrono::microseconds) = 0;

  std::optional<std::chrono::microseconds> duration;
};

// Both wait until there is memory for a decoder. The source must outlive the reader.
Result<std::unique_ptr<PictureReader>> open_video(media_files::Source&, media_files::Bounds);
Result<std::unique_ptr<media_files::SoundReader>> open_sound(media_files::Source&, media_files::SoundForm);

// What the client sends to the decoder.
struct FilmOrder {
  bool is_sound = false;
  media_files::Bounds bounds;  // of pictures
  media_files::SoundForm form;
  std::optional<uint64_t> size;  // of the file, if it can be read from any place
  size_t memory = 0;             // what the decoder may use
};

struct FilmStep {
  std::optional<std::chrono::microseconds> sought;  // jump there; none: the next picture or piece
  bool is_wanted = true;
};

// What the decoder sends next: its answer, which bytes of the file it needs first, or that it needs more memory.
enum class FilmTurn : uint8_t { Answer, NeedsBytes, NeedsMemory };

}
