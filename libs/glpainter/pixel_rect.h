/*
 * Arithmetic on rectangles of whole pixels, where any with right <= left or bottom <= top counts
 * as empty. An intersection of rectangles that lie apart can have a negative width or height, so
 * ask empty() before using its size.
 */
#pragma once

#include <algorithm>
#include <cstdint>

namespace glpainter {

// In whole pixels from the top left corner; the right column and the bottom row are outside.
struct PixelRect {
  int left = 0, top = 0, right = 0, bottom = 0;

  constexpr int width() const { return right - left; }
  constexpr int height() const { return bottom - top; }
  constexpr bool empty() const { return right <= left || bottom <= top; }
  // Widened before multiplying, since the product of two ints may not fit an int.
  constexpr int64_t area() const { return empty() ? 0 : int64_t(width()) * height(); }
  constexpr bool contains(const PixelRect& r) const {
    // An empty rectangle is within every other, wherever it lies.
    return r.empty() || (left <= r.left && top <= r.top && r.right <= right && r.bottom <= bottom);
  }
  constexpr PixelRect intersect(const PixelRect& r) const {
    return {std::max(left, r.left), std::max(top, r.top), std::min(right, r.right), std::min(bottom, r.bottom)};
  }
  constexpr bool touches(const PixelRect& r) const { return !intersect(r).empty(); }
  constexpr PixelRect united(const PixelRect& r) const {
    // Empty ones are left out, or a default rectangle would stretch the result to the corner at 0,
    // 0.
    if (empty()) return r;
    if (r.empty()) return *this;
    return {std::min(left, r.left), std::min(top, r.top), std::max(right, r.right), std::max(bottom, r.bottom)};
  }
  constexpr PixelRect moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
  bool operator==(const PixelRect&) const = default;
};

}
