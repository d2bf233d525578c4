#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "glpainter/pieces.h"

namespace glpainter {

// Damage tracking. A frame as the next one is compared with it: its pieces, and for each small square of the screen the
// sum of all that is painted there.
struct FrameRecord {
  PixelRect screen;
  std::vector<Piece> pieces;
  std::vector<uint64_t> tiles;
};

FrameRecord record_frame(drawcore::PixelSize screen, std::vector<Piece>);

// How the picture of one frame becomes that of the next: first what was there moves, then these places are painted.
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

// These items (rising) consist of other pieces now, and the rest of the frame is as it was.
Change replace_pieces(FrameRecord&, std::span<const uint32_t> items, std::span<const Piece> fresh);

}
