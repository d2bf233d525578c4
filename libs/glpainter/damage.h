#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "glpainter/pieces.h"

namespace glpainter {

// Damage tracking. What is kept of a frame to compare the next one with it: its pieces, and for each small square of
// the screen a checksum of everything that is painted there.
struct FrameRecord {
  PixelRect screen;
  std::vector<Piece> pieces;
  std::vector<uint64_t> tiles;
};

FrameRecord record_frame(drawcore::PixelSize screen, std::vector<Piece>);

// How the picture of one frame becomes that of the next: first a part of it is moved, then these places are repainted.
struct Change {
  struct Move {
    PixelRect to;
    int dx = 0, dy = 0;
  };
  std::optional<Move> move;
  std::vector<PixelRect> places;

  bool nothing() const { return !move && places.empty(); }
};

Change compare(const FrameRecord& before, const FrameRecord& now);

// For a frame in which only these items (in rising order) have changed; `fresh` are their new pieces.
Change replace_pieces(FrameRecord&, std::span<const uint32_t> items, std::span<const Piece> fresh);

}
