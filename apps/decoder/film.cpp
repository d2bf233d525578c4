#include "decoder/film.h"

#include <cerrno>
#include <cstring>

#include "media/decoding/budget.h"
#include "media/decoding/film.h"
#include "media/decoding/records.h"

namespace {

using namespace decoding;

// Asks the client for the parts of the file that are needed.
class Bytes : public media_files::Source {
 public:
  Bytes(Wire& wire, std::optional<uint64_t> size) : wire_(wire), size_(size) {}

  Result<size_t> read(uint64_t place, std::span<char> into) override {
    wire_.put(FilmTurn::NeedsBytes);
    wire_.put(place);
    wire_.put(uint64_t(into.size()));
    wire_.pass_turn();
    wire_.wait_for_turn();
    if (auto error = take_error(wire_)) return std::unexpected(std::move(*error));
    return wire_.take_view().copy(into.data(), into.size());
  }
  std::optional<uint64_t> size() override { return size_; }

 private:
  Wire& wire_;
  const std::optional<uint64_t> size_;
};

auto next(media_files::VideoReader& pictures, bool is_wanted) {
  return pictures.next(is_wanted);
}
auto next(media_files::SoundReader& sound, bool) {
  return sound.next();
}

size_t memory_for(const media_files::VideoReader& pictures) {
  return pictures.memory;
}
size_t memory_for(const media_files::SoundReader&) {
  return 0;
}

template <class T> void answer(Wire& wire, const Result<T>& result) {
  wire.put(FilmTurn::Answer);
  put_answer(wire, result);
}

template <class Reader> void serve(Wire& wire, size_t memory, const Result<std::unique_ptr<Reader>>& reader) {
  const bool may_ask = memory < FOR_LARGE_FILM;
  if (reader ? may_ask && memory_for(**reader) > memory : reader.error().text == std::strerror(ENOMEM)) {
    wire.put(FilmTurn::NeedsMemory);
    return wire.pass_turn();
  }
  wire.put(FilmTurn::Answer);
  put_answer(wire, reader ? Result<Duration>((*reader)->duration) : std::unexpected(reader.error()));
  while (true) {
    wire.pass_turn();
    wire.wait_for_turn();
    if (wire.is_broken() || !reader) return;
    const auto [sought, is_wanted] = wire.take<FilmStep>();
    if (sought)
      answer(wire, (*reader)->seek(*sought));
    else
      answer(wire, next(**reader, is_wanted));
  }
}

}

void serve_film(Wire& wire) {
  wire.wait_for_turn();
  const auto order = wire.take<FilmOrder>();
  Bytes file(wire, order.size);
  if (order.is_sound)
    serve(wire, order.memory, media_files::open_sound_from(file, order.form));
  else
    serve(wire, order.memory, media_files::open_video_from(file, order.bounds));
}
