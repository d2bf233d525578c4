#include "media/recent_pictures.h"

#include <cassert>

namespace media {
namespace {

constexpr std::chrono::seconds STAYS{45};
constexpr size_t BLOCK_PIXELS = 1 << 18, MOST_BLOCKS = 8;  // 8 MB: 900 small emoji, or 300 avatars

}

void RecentPictures::keep(std::string_view name, const drawcore::RgbaImage& picture) {
  assert(picture.pixels.size() <= BLOCK_PIXELS);
  if (blocks_.empty() || blocks_.back()->pixels.size() + picture.pixels.size() > BLOCK_PIXELS) {
    if (blocks_.size() == MOST_BLOCKS) blocks_.pop_front();
    blocks_.push_back(std::make_shared<Block>());
    blocks_.back()->pixels.reserve(BLOCK_PIXELS);
  }
  const auto& block = blocks_.back();
  forget(name);
  places_.emplace(name, Place{block, block->pixels.size(), {picture.width, picture.height}});
  block->pixels.insert(block->pixels.end(), picture.pixels.begin(), picture.pixels.end());
  block->written = Clock::now();
}

std::optional<drawcore::RgbaImage> RecentPictures::find(std::string_view name) const {
  const auto found = places_.find(name);
  const auto block = found == places_.end() ? nullptr : found->second.block.lock();
  if (!block) return {};
  const auto [width, height] = found->second.size;
  const auto first = block->pixels.begin() + ptrdiff_t(found->second.first);
  return drawcore::RgbaImage{width, height, {first, first + ptrdiff_t(width) * height}};
}

std::weak_ptr<const void> RecentPictures::stay_of(std::string_view name) const {
  const auto found = places_.find(name);
  return found == places_.end() ? nullptr : found->second.block.lock();
}

void RecentPictures::forget(std::string_view name) {
  if (const auto found = places_.find(name); found != places_.end()) places_.erase(found);
}

void RecentPictures::forget_all() {
  blocks_.clear();
  places_.clear();
}

void RecentPictures::sweep() {
  while (!blocks_.empty() && Clock::now() - blocks_.front()->written >= STAYS) blocks_.pop_front();
  std::erase_if(places_, [](const auto& each) { return each.second.block.expired(); });
}

}
