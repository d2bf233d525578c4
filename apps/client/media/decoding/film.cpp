#include "media/decoding/film.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <utility>
#include <vector>

#include "media/decoding/budget.h"
#include "media/decoding/helper.h"
#include "media/decoding/records.h"

namespace decoding {
namespace {

using std::chrono::microseconds;

// The decoder that reads the file, and the file itself.
class Film {
 public:
  explicit Film(media_files::Source& source) : source_(source) {}

  // Only a try shows how much memory a file needs.
  Result<Duration> open(FilmOrder order, size_t first, size_t more) {
    order.size = source_.size();
    for (const size_t memory : {first, more}) {
      wire_.reset();  // gives its memory back
      auto wire = helper_->player_decoder(memory, order.is_sound);
      if (!wire) return std::unexpected(wire.error());
      wire_ = std::move(*wire);
      order.memory = memory;
      wire_->put(order);
      if (ask() == FilmTurn::NeedsMemory || wire_->is_broken()) continue;
      auto duration = take_duration(*wire_);
      if (!wire_->is_broken()) return duration;
    }
    return std::unexpected(too_much());
  }

  template <class Take> auto step(const FilmStep& step, Take take) -> decltype(take(std::declval<Wire&>())) {
    wire_->put(step);
    ask();
    auto answer = take(*wire_);
    if (wire_->is_broken()) return std::unexpected(too_much());
    return answer;
  }

 private:
  static base::Error too_much() { return {"the file takes too much memory or time"}; }

  // Gives the decoder the bytes that it asks for until it answers. A decoder that keeps asking for bytes that don't
  // exist is given up: its file has taken it over, or its player was closed.
  FilmTurn ask() {
    constexpr int MOST_MISSING = 100;
    int missing = 0;
    while (true) {
      wire_->pass_turn();
      wire_->wait_for_turn();
      const auto turn = wire_->take<FilmTurn>();
      if (turn != FilmTurn::NeedsBytes || wire_->is_broken()) return turn;
      if (!bring_bytes() && ++missing == MOST_MISSING) wire_->give_up();
    }
  }

  bool bring_bytes() {
    std::array<char, 32 << 10> bytes;
    const auto place = wire_->take<uint64_t>(), count = wire_->take<uint64_t>();
    const auto read = source_.read(place, std::span(bytes).first(std::min<size_t>(count, bytes.size())));
    if (put_outcome(*wire_, read)) wire_->put_list(std::string_view(bytes.data(), *read));
    return read.has_value();
  }

  const std::shared_ptr<Helper> helper_ = shared_helper();
  media_files::Source& source_;
  std::shared_ptr<Wire> wire_;
};

// Reuses the memory of pictures. Each takes megabytes, and the system clears new memory first, which costs more than
// decoding the picture.
class SpareImages {
 public:
  // The image returns here by itself once nobody shows it any more, on any thread.
  static std::shared_ptr<drawcore::RgbaImage> take(const std::shared_ptr<SpareImages>& spare) {
    const std::lock_guard lock(spare->mutex_);
    auto& images = spare->images_;
    if (images.empty()) images.push_back(std::make_unique<drawcore::RgbaImage>());
    drawcore::RgbaImage* const image = images.back().release();
    images.pop_back();
    return {image, [spare](drawcore::RgbaImage* image) {
              const std::lock_guard lock(spare->mutex_);
              spare->images_.emplace_back(image);
            }};
  }

 private:
  std::mutex mutex_;
  std::vector<std::unique_ptr<drawcore::RgbaImage>> images_;
};

class Pictures : public PictureReader {
 public:
  Pictures(media_files::Source& source, media_files::Bounds bounds) : film_(source), bounds_(bounds) {}

  Result<void> open() {
    const auto opened = film_.open({.bounds = bounds_}, FIRST_MEMORY, FOR_LARGE_FILM);
    if (!opened) return std::unexpected(opened.error());
    duration = *opened;
    return {};
  }

  Result<std::optional<ShownPicture>> next(bool wanted) override {
    auto image = SpareImages::take(spare_);
    const auto time =
        film_.step({.is_wanted = wanted}, [&](Wire& wire) { return take_film_picture(wire, bounds_, *image); });
    if (!time) return std::unexpected(time.error());
    if (!*time) return std::nullopt;
    return ShownPicture{**time, image->pixels.empty() ? nullptr : std::move(image)};
  }

  Result<void> seek(microseconds time) override { return film_.step({.sought = time}, take_done); }

 private:
  Film film_;
  const media_files::Bounds bounds_;
  const std::shared_ptr<SpareImages> spare_ = std::make_shared<SpareImages>();
};

class Sounds : public media_files::SoundReader {
 public:
  Sounds(media_files::Source& source, media_files::SoundForm form) : film_(source), form_(form) {}

  Result<void> open() {
    const auto opened = film_.open({.is_sound = true, .form = form_}, FOR_SOUND, FIRST_MEMORY);
    if (!opened) return std::unexpected(opened.error());
    duration = *opened;
    return {};
  }

  Result<FilmSound> next() override { return film_.step({}, take_film_sound); }
  Result<void> seek(microseconds time) override { return film_.step({.sought = time}, take_done); }

 private:
  Film film_;
  const media_files::SoundForm form_;
};

}

Result<std::unique_ptr<PictureReader>> open_video(media_files::Source& source, media_files::Bounds bounds) {
  auto pictures = std::make_unique<Pictures>(source, bounds);
  if (auto opened = pictures->open(); !opened) return std::unexpected(opened.error());
  return pictures;
}

Result<std::unique_ptr<media_files::SoundReader>> open_sound(media_files::Source& source, media_files::SoundForm form) {
  auto sound = std::make_unique<Sounds>(source, form);
  if (auto opened = sound->open(); !opened) return std::unexpected(opened.error());
  return sound;
}

}
