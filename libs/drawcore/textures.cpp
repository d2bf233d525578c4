/*
 * Holds images and keeps count of the textures made from them. TextureRegistry gathers uploads and
 * frees in a pending delta, which the painting side fetches with take_delta. The registry takes no
 * lock itself; OwnedTexture locks the shared mutex around its calls, and direct users have to do
 * so where threads share it.
 */
#include "drawcore/textures.h"

#include <algorithm>
#include <cassert>
#include <iterator>
#include <mutex>

namespace drawcore {

RgbaImage RgbaImage::from_unmultiplied(PixelSize size, std::span<const uint8_t> bytes) {
  // Widened before multiplying, since 65536 by 65536 would wrap to 0 in 32 bits.
  const size_t count = size_t(size[0]) * size[1];
  assert(bytes.size() == count * 4);
  RgbaImage image{size[0], size[1], std::vector<Colour>(count)};
  const uint8_t* from = bytes.data();
  for (Colour& pixel : image.pixels) {
    pixel = colour_from_unmultiplied(from[0], from[1], from[2], from[3]);
    from += 4;
  }
  return image;
}

RgbaImage RgbaImage::from_premultiplied(PixelSize size, std::span<const uint8_t> bytes) {
  const size_t count = size_t(size[0]) * size[1];
  assert(bytes.size() == count * 4);
  RgbaImage image{size[0], size[1], std::vector<Colour>(count)};
  // Copies the bytes as they are, so the layout of Colour in memory must match the four bytes of a
  // pixel.
  std::ranges::copy(std::as_bytes(bytes), std::as_writable_bytes(std::span(image.pixels)).begin());
  return image;
}

uint8_t& AlphaImage::at(uint32_t x, uint32_t y) {
  assert(x < width && y < height);
  return texels[size_t(y) * width + x];
}

AlphaImage AlphaImage::region(PixelSize at, PixelSize size) const {
  const auto [x, y] = at;
  const auto [w, h] = size;
  // The sum is made in 64 bits, so that a large x can't wrap round and pass the check.
  assert(uint64_t(x) + w <= width);
  assert(uint64_t(y) + h <= height);
  AlphaImage part{w, h, {}};
  part.texels.reserve(size_t(w) * h);
  for (uint32_t row = y; row < y + h; ++row) {
    const auto begin = texels.begin() + ptrdiff_t(size_t(row) * width + x);
    part.texels.insert(part.texels.end(), begin, begin + w);
  }
  return part;
}

PixelSize size_of(const TextureImage& image) {
  if (const auto* rgba = std::get_if<std::shared_ptr<const RgbaImage>>(&image))
    return {(*rgba)->width, (*rgba)->height};
  const auto& alpha = std::get<AlphaImage>(image);
  return {alpha.width, alpha.height};
}

void TextureDelta::append(TextureDelta other) {
  // A whole image replaces uploads that still wait for its texture. Otherwise a video would fill the memory while
  // nothing is painted.
  for (const auto& [key, upload] : other.uploads)
    if (!upload.at) std::erase_if(uploads, [&](const auto& earlier) { return earlier.first == key; });
  // Added at the end, because a patch must reach the texture after the image it changes.
  std::ranges::move(other.uploads, std::back_inserter(uploads));
  std::ranges::move(other.frees, std::back_inserter(frees));
}

TextureKey TextureRegistry::allocate(std::string name, TextureImage image, SamplerOptions options) {
  // Ids count upwards and aren't given out again after a free, so an old key can't reach a newer
  // texture.
  const TextureKey key{TextureKey::Managed, next_id_++};
  // The size must be read here, before the next statement moves the image away.
  records_[key] = {.name = std::move(name), .size = size_of(image), .options = options};
  pending_.uploads.emplace_back(key, TextureUpload{std::move(image), options, {}});
  return key;
}

// An upload for a freed or unknown key is dropped. A whole image sets the new size and removes
// waiting uploads for its key, while a patch keeps both.
void TextureRegistry::upload(TextureKey key, TextureUpload upload) {
  const auto found = records_.find(key);
  if (found == records_.end()) return;
  if (!upload.at) {
    found->second.size = size_of(upload.image);
    std::erase_if(pending_.uploads, [key](const auto& waiting) { return waiting.first == key; });
  }
  pending_.uploads.emplace_back(key, std::move(upload));
}

void TextureRegistry::retain(TextureKey key) {
  if (const auto found = records_.find(key); found != records_.end()) ++found->second.retain_count;
}

void TextureRegistry::free(TextureKey key) {
  const auto found = records_.find(key);
  // Stops while other handles remain. An unknown key is ignored, so it isn't reported as freed
  // twice.
  if (found == records_.end() || --found->second.retain_count > 0) return;
  records_.erase(found);
  pending_.frees.push_back(key);
}

const TextureRecord* TextureRegistry::record(TextureKey key) const {
  const auto found = records_.find(key);
  return found == records_.end() ? nullptr : &found->second;
}

TextureDelta TextureRegistry::take_delta() {
  // Leaves an empty delta behind, so each change is handed out once.
  return std::exchange(pending_, {});
}

// Doesn't call retain, unlike a copy, though the destructor calls free.
OwnedTexture::OwnedTexture(TextureKey key, SharedTextures textures) : key_(key), textures_(std::move(textures)) {}

OwnedTexture::OwnedTexture(const OwnedTexture& other) : key_(other.key_), textures_(other.textures_) {
  if (!textures_) return;
  // Changing the count needs the exclusive lock. Code that already holds this mutex must not copy
  // or destroy a handle, as that would lock it again.
  const std::unique_lock lock(textures_->mutex);
  textures_->registry.retain(key_);
}

// The source is left without textures, so its destructor does nothing and the count stays right
// without a lock.
OwnedTexture::OwnedTexture(OwnedTexture&& other) noexcept
    : key_(std::exchange(other.key_, {})), textures_(std::move(other.textures_)) {}

// The parameter is already a copy or a moved handle. After the swap it holds the old texture and
// frees it on its way out, which also makes self-assignment work.
OwnedTexture& OwnedTexture::operator=(OwnedTexture other) noexcept {
  std::swap(key_, other.key_);
  std::swap(textures_, other.textures_);
  return *this;
}

OwnedTexture::~OwnedTexture() {
  if (!textures_) return;
  const std::unique_lock lock(textures_->mutex);
  textures_->registry.free(key_);
}

PixelSize OwnedTexture::size() const {
  if (!textures_) return {};
  // Reading needs just the shared lock. An empty handle or a missing record gives a size of zero.
  const std::shared_lock lock(textures_->mutex);
  const TextureRecord* record = textures_->registry.record(key_);
  return record ? record->size : PixelSize{};
}

}
