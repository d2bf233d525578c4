#include "glpainter/damage.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <limits>
#include <unordered_map>

namespace glpainter {
namespace {

constexpr int TILE = 16;
constexpr size_t MOST_PLACES = 6;  // each place costs several state changes

struct Grid {
  int columns = 0, rows = 0;

  explicit Grid(const PixelRect& screen)
      : columns((screen.right + TILE - 1) / TILE), rows((screen.bottom + TILE - 1) / TILE) {}
  size_t size() const { return size_t(columns) * size_t(rows); }
  size_t at(int column, int row) const { return size_t(row) * size_t(columns) + size_t(column); }
  // The tiles that a place touches; the result is in tiles, not pixels.
  PixelRect over(const PixelRect& place) const {
    return {place.left / TILE, place.top / TILE, std::min(columns, (place.right + TILE - 1) / TILE),
            std::min(rows, (place.bottom + TILE - 1) / TILE)};
  }
};

PixelRect tile_rect(int column, int row) {
  return {column * TILE, row * TILE, (column + 1) * TILE, (row + 1) * TILE};
}

uint64_t word(int a, int b) {
  return uint64_t(uint32_t(a)) << 32 | uint32_t(b);
}

// Adds the moved piece to a tile's checksum. Tiles with equal checksums have equal pixels.
void add_to_tile(uint64_t& sum, const PixelRect& tile, const Piece& piece, uint64_t look, int dx, int dy) {
  const PixelRect seen = tile.moved(-dx, -dy);  // the part of the piece that will show in the tile
  if (piece.fills(seen)) {
    if (piece.core_colour != drawcore::Colour{})
      sum = mix(piece.core_colour.a == 255 ? 0 : sum, std::bit_cast<uint32_t>(piece.core_colour));
    return;
  }
  sum = mix(sum, look);
  sum = mix(sum, word(piece.extent.left - seen.left, piece.extent.top - seen.top));
  if (!piece.clip.contains(seen.intersect(piece.extent))) {
    const PixelRect shown = piece.clip.intersect(seen).moved(-seen.left, -seen.top);
    sum = mix(mix(sum, word(shown.left, shown.top)), word(shown.right, shown.bottom));
  }
}

// The checksums of all tiles within `region` (in tiles), as if every piece were moved by (dx, dy). `by`: the pieces'
// looks or, to compare them with pieces that did move, their shapes.
void add_up(const std::vector<Piece>& pieces, uint64_t Piece::* by, const Grid& grid, const PixelRect& region, int dx,
            int dy, std::vector<uint64_t>& tiles) {
  const PixelRect place{region.left * TILE, region.top * TILE, region.right * TILE, region.bottom * TILE};
  for (const Piece& piece : pieces) {
    const PixelRect box = piece.box.moved(dx, dy).intersect(place);
    if (box.empty()) continue;
    const PixelRect touched = grid.over(box);
    for (int row = touched.top; row < touched.bottom; ++row)
      for (int column = touched.left; column < touched.right; ++column)
        add_to_tile(tiles[grid.at(column, row)], tile_rect(column, row), piece, piece.*by, dx, dy);
  }
}

void clear_tiles(const Grid& grid, const PixelRect& region, std::vector<uint64_t>& tiles) {
  for (int row = region.top; row < region.bottom; ++row)
    for (int column = region.left; column < region.right; ++column) tiles[grid.at(column, row)] = 0;
}

struct Step {
  PixelRect clip;
  int dx = 0, dy = 0;
  bool operator==(const Step&) const = default;
};

// If most pieces within one clip have moved by the same step, it was scrolled.
std::optional<Step> find_scroll(const FrameRecord& before, const FrameRecord& now) {
  constexpr int LEAST_SIDE = 8 * TILE;
  const auto scrollable = [](const Piece& piece) {
    return piece.clip.width() >= LEAST_SIDE && piece.clip.height() >= LEAST_SIDE;
  };
  const auto key = [](const Piece& piece) {
    return mix(mix(piece.shape, word(piece.clip.left, piece.clip.top)), word(piece.clip.right, piece.clip.bottom));
  };
  std::unordered_map<uint64_t, const Piece*> known;  // null: several pieces look the same
  known.reserve(before.pieces.size());
  for (const Piece& piece : before.pieces)
    if (scrollable(piece))
      if (const auto [at, fresh] = known.emplace(key(piece), &piece); !fresh) at->second = nullptr;

  std::vector<std::pair<Step, int>> votes;
  for (const Piece& piece : now.pieces) {
    if (!scrollable(piece)) continue;
    const auto found = known.find(key(piece));
    if (found == known.end() || !found->second) continue;
    const PixelRect& old = found->second->extent;
    const Step step{piece.clip, piece.extent.left - old.left, piece.extent.top - old.top};
    if (step.dx == 0 && step.dy == 0) continue;
    const auto vote = std::ranges::find(votes, step, &std::pair<Step, int>::first);
    if (vote == votes.end())
      votes.emplace_back(step, 1);
    else
      ++vote->second;
  }
  const auto best = std::ranges::max_element(votes, {}, &std::pair<Step, int>::second);
  if (best == votes.end() || best->second < 3) return {};
  return best->first;
}

// The tiles that can be copied from the old picture, since they and their source are within the scrolled area. In
// tiles, not pixels.
PixelRect movable_tiles(const Step& step, const PixelRect& screen) {
  const PixelRect to = step.clip.intersect(step.clip.moved(step.dx, step.dy)).intersect(screen);
  return {(to.left + TILE - 1) / TILE, (to.top + TILE - 1) / TILE, to.right / TILE, to.bottom / TILE};
}

size_t count_different(const std::vector<uint64_t>& a, const std::vector<uint64_t>& b) {
  size_t count = 0;
  for (size_t i = 0; i < a.size(); ++i) count += a[i] != b[i];
  return count;
}

// Finds runs of changed tiles in each row, and joins those with equal runs in the row below.
std::vector<PixelRect> changed_places(const std::vector<uint64_t>& before, const std::vector<uint64_t>& now,
                                      const Grid& grid) {
  std::vector<PixelRect> places;
  size_t open = 0;  // places before this one can't grow any more
  for (int row = 0; row < grid.rows; ++row) {
    const size_t of_this_row = places.size();
    for (int column = 0; column < grid.columns; ++column) {
      if (before[grid.at(column, row)] == now[grid.at(column, row)]) continue;
      const int first = column;
      while (column < grid.columns && before[grid.at(column, row)] != now[grid.at(column, row)]) ++column;
      const PixelRect run{first * TILE, row * TILE, column * TILE, (row + 1) * TILE};
      const auto above = std::find_if(
          places.begin() + ptrdiff_t(open), places.begin() + ptrdiff_t(of_this_row), [&](const PixelRect& place) {
            return place.left == run.left && place.right == run.right && place.bottom == run.top;
          });
      if (above != places.begin() + ptrdiff_t(of_this_row))
        above->bottom = run.bottom;
      else
        places.push_back(run);
    }
    while (open < places.size() && places[open].bottom <= row * TILE) ++open;
  }
  return places;
}

// Few large places cost less than many small ones. So this joins the two places whose common rectangle wastes the least
// area, until there are few enough.
void join_places(std::vector<PixelRect>& places) {
  while (places.size() > MOST_PLACES) {
    size_t first = 0, second = 1;
    int64_t least = std::numeric_limits<int64_t>::max();
    // With hundreds of places, only neighbours in the list are compared.
    const size_t reach = places.size() > 64 ? 2 : places.size();
    for (size_t i = 0; i < places.size(); ++i)
      for (size_t j = i + 1; j < std::min(places.size(), i + 1 + reach); ++j) {
        const int64_t waste = places[i].united(places[j]).area() - places[i].area() - places[j].area();
        if (waste >= least) continue;
        least = waste;
        first = i;
        second = j;
      }
    places[first] = places[first].united(places[second]);
    places.erase(places.begin() + ptrdiff_t(second));
  }
  // Joined places may overlap others.
  for (size_t i = 0; i < places.size(); ++i)
    for (size_t j = i + 1; j < places.size();)
      if (places[i].touches(places[j])) {
        places[i] = places[i].united(places[j]);
        places.erase(places.begin() + ptrdiff_t(j));
        i = 0;  // it has grown, so it may touch an earlier one
        j = 1;
      } else {
        ++j;
      }
}

}

FrameRecord record_frame(drawcore::PixelSize size, std::vector<Piece> pieces) {
  FrameRecord record{{0, 0, int(size[0]), int(size[1])}, std::move(pieces), {}};
  const Grid grid(record.screen);
  record.tiles.resize(grid.size());
  add_up(record.pieces, &Piece::look, grid, {0, 0, grid.columns, grid.rows}, 0, 0, record.tiles);
  return record;
}

Change compare(const FrameRecord& before, const FrameRecord& now) {
  if (before.screen != now.screen) return {{}, {now.screen}};
  const size_t different = count_different(before.tiles, now.tiles);
  if (different == 0) return {};

  const Grid grid(now.screen);
  Change change;
  std::vector<uint64_t> shown = before.tiles, wanted = now.tiles;
  if (const auto step = find_scroll(before, now)) {
    const PixelRect tiles = movable_tiles(*step, now.screen);
    clear_tiles(grid, tiles, shown);
    clear_tiles(grid, tiles, wanted);
    if (!tiles.empty()) {
      add_up(before.pieces, &Piece::shape, grid, tiles, step->dx, step->dy, shown);
      add_up(now.pieces, &Piece::shape, grid, tiles, 0, 0, wanted);
    }
    if (!tiles.empty() && count_different(shown, wanted) < different * 3 / 4)
      change.move = {
          {tiles.left * TILE, tiles.top * TILE, tiles.right * TILE, tiles.bottom * TILE}, step->dx, step->dy};
    else
      shown = before.tiles, wanted = now.tiles;
  }
  change.places = changed_places(shown, wanted, grid);
  join_places(change.places);
  for (PixelRect& place : change.places) place = place.intersect(now.screen);
  return change;
}

Change replace_pieces(FrameRecord& record, std::span<const uint32_t> items, std::span<const Piece> fresh) {
  Change change;
  std::vector<Piece>& pieces = record.pieces;
  for (const uint32_t item : items) {
    const auto old = std::ranges::equal_range(pieces, item, {}, &Piece::item);
    const auto now = std::ranges::equal_range(fresh, item, {}, &Piece::item);
    if (!std::ranges::equal(old, now, {}, &Piece::look, &Piece::look)) {
      for (const Piece& piece : old) change.places.push_back(piece.box);
      for (const Piece& piece : now) change.places.push_back(piece.box);
    }
    if (old.size() == now.size())
      std::ranges::copy(now, old.begin());
    else
      pieces.insert(pieces.erase(old.begin(), old.end()), now.begin(), now.end());
  }
  join_places(change.places);

  const Grid grid(record.screen);
  for (const PixelRect& place : change.places) {
    const PixelRect region = grid.over(place);
    clear_tiles(grid, region, record.tiles);
    add_up(pieces, &Piece::look, grid, region, 0, 0, record.tiles);
  }
  return change;
}

}
