/*
 * Takes every tenth pixel, leaves out those that are transparent or nearly white, drops the lowest
 * three bits of each channel and sorts these samples into at most five boxes. split_until cuts the
 * heaviest box again and again, first by number of samples, then by samples times volume, and
 * mean_colour averages the winner of the second measure. The boxes own no samples: they view parts
 * of one vector, which each split reorders.
 */
#include "imaging/dominant_colour.h"

#include <algorithm>
#include <vector>

// Modified median cut: the colours in use are a cloud in a cube, which is cut into boxes along its longest sides. The
// box with the most pixels gives the colour.
namespace imaging {
namespace {

constexpr int SIDE = 32;  // 5 bits for each channel

using Cell = std::array<uint8_t, 3>;

struct Box {
  Cell low{}, high{};  // both belong to the box
  std::span<Cell> samples;

  uint64_t population() const { return samples.size(); }
  uint64_t volume() const {
    uint64_t volume = 1;
    for (size_t i = 0; i < 3; ++i) volume *= uint64_t(high[i] - low[i] + 1);
    return volume;
  }
  uint64_t weight() const { return population() * volume(); }
};

// The last plane of the first half. The cut is in the middle of the longer part beside the median.
int cut_plane(const std::array<uint64_t, SIDE>& up_to, int low, int high) {
  const uint64_t all = up_to[size_t(high)];
  // The loop ends at high at the latest, since all samples are counted there. An empty box would
  // never end it, so split() turns those away before.
  int median = low;
  while (up_to[size_t(median)] * 2 <= all) ++median;
  // With planes 0 to 31 and the median at 3, left is 3 and right is 28, so the cut falls after
  // plane 17.
  const int left = median - low, right = high - median;
  int plane = left <= right ? std::min(high - 1, median + right / 2) : std::max(low, median - 1 - left / 2);
  while (plane < high - 1 && up_to[size_t(plane)] == 0) ++plane;
  while (plane > low && up_to[size_t(plane)] == all && up_to[size_t(plane - 1)] != 0) --plane;
  return plane;
}

// False: it is a single colour.
bool split(Box& box, Box& rest) {
  size_t longest = 0;
  for (size_t i = 1; i < 3; ++i)
    if (box.high[i] - box.low[i] > box.high[longest] - box.low[longest]) longest = i;
  const int low = box.low[longest], high = box.high[longest];
  if (box.population() < 2 || low == high) return false;

  std::array<uint64_t, SIDE> up_to{};
  for (const Cell& cell : box.samples) ++up_to[cell[longest]];
  for (int i = low + 1; i <= high; ++i) up_to[size_t(i)] += up_to[size_t(i - 1)];

  const int plane = cut_plane(up_to, low, high);
  rest = box;
  rest.low[longest] = uint8_t(plane + 1);
  box.high[longest] = uint8_t(plane);
  rest.samples = std::ranges::partition(box.samples, [&](const Cell& cell) { return cell[longest] <= plane; });
  box.samples = box.samples.first(box.samples.size() - rest.samples.size());
  return true;
}

void split_until(std::vector<Box>& boxes, size_t count, uint64_t (*order)(const Box&)) {
  while (boxes.size() < count) {
    Box& largest = *std::ranges::max_element(boxes, {}, order);
    Box rest;
    if (!split(largest, rest)) return;
    // This may move the boxes, so largest must not be used afterwards.
    boxes.push_back(rest);
  }
}

std::array<uint8_t, 3> mean_colour(const Box& box) {
  // Half a cell is added to reach its middle: cell 31 gives 31.5 * 8 = 252.
  constexpr double CELL = 256. / SIDE;
  std::array<double, 3> sum{};
  for (const Cell& cell : box.samples)
    for (size_t i = 0; i < 3; ++i) sum[i] += (cell[i] + 0.5) * CELL;
  std::array<uint8_t, 3> colour;
  for (size_t i = 0; i < 3; ++i) colour[i] = uint8_t(std::clamp(sum[i] / double(box.population()), 0., 255.));
  return colour;
}

}

std::optional<std::array<uint8_t, 3>> dominant_colour(std::span<const uint8_t> rgba) {
  constexpr size_t EVERY = 10;
  constexpr uint8_t SEEN = 125, WHITE = 251;
  std::vector<Cell> samples;
  samples.reserve(rgba.size() / (EVERY * 4) + 1);
  // low starts above every cell and high at the lowest, so the first sample sets both.
  Box all{.low = {SIDE, SIDE, SIDE}};
  for (size_t i = 0; i < rgba.size(); i += EVERY * 4) {
    const uint8_t* pixel = rgba.data() + i;
    if (pixel[3] < SEEN || std::min({pixel[0], pixel[1], pixel[2]}) >= WHITE) continue;
    const Cell cell{uint8_t(pixel[0] >> 3), uint8_t(pixel[1] >> 3), uint8_t(pixel[2] >> 3)};
    samples.push_back(cell);
    for (size_t c = 0; c < 3; ++c) {
      all.low[c] = std::min(all.low[c], cell[c]);
      all.high[c] = std::max(all.high[c], cell[c]);
    }
  }
  if (samples.empty()) return {};
  // From here on samples must not grow, or the spans in the boxes would dangle.
  all.samples = samples;

  std::vector<Box> boxes{all};
  split_until(boxes, 4, [](const Box& box) { return box.population(); });
  split_until(boxes, 5, [](const Box& box) { return box.weight(); });
  // An empty box weighs 0 and there is at least one sample, so the mean is never divided by 0.
  return mean_colour(*std::ranges::max_element(boxes, {}, &Box::weight));
}

}
