#pragma once

#include <chrono>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "drawcore/textures.h"

namespace media {

// Keeps small decoded pictures for a while, so that they show at once when the user scrolls back, though their textures
// were dropped. They are stored side by side in a few blocks of memory; each block is freed as a whole.
class RecentPictures {
 public:
  void keep(std::string_view name, const drawcore::RgbaImage&);
  std::optional<drawcore::RgbaImage> find(std::string_view name) const;
  std::weak_ptr<const void> stay_of(std::string_view name) const;  // expires when the picture goes
  void forget(std::string_view name);
  void forget_all();
  void sweep();

 private:
  using Clock = std::chrono::steady_clock;
  struct Block {
    std::vector<drawcore::Colour> pixels;
    Clock::time_point written;
  };
  struct Place {
    std::weak_ptr<const Block> block;
    size_t first = 0;  // pixel
    drawcore::PixelSize size{};
  };
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };

  std::deque<std::shared_ptr<Block>> blocks_;  // the oldest first
  std::unordered_map<std::string, Place, Hash, std::equal_to<>> places_;
};

}
