/*
 * Checks how handles count a texture and which uploads a delta keeps. Small blank images suffice,
 * as the tests look at keys, sizes and the order of uploads.
 */
#include <doctest/doctest.h>

#include "drawcore/textures.h"

using namespace drawcore;

namespace {

AlphaImage blank(uint32_t width, uint32_t height) {
  return {width, height, std::vector<uint8_t>(size_t(width) * height)};
}

}

TEST_CASE("textures: the last handle to go frees the texture, once") {
  const auto textures = std::make_shared<LockedTextures>();
  {
    const OwnedTexture first(textures->registry.allocate("avatar", blank(4, 2), {}), textures);
    const OwnedTexture second = first;
    OwnedTexture third;
    // Assignment makes a third counted handle, and none of the copies may cause a free yet.
    third = second;
    CHECK(third.size() == PixelSize{4, 2});
    CHECK(textures->registry.take_delta().frees.empty());
  }
  // All three handles are gone, yet the key appears once.
  CHECK(textures->registry.take_delta().frees == std::vector{TextureKey{TextureKey::Managed, 0}});
}

TEST_CASE("textures: a whole image drops what still waits for its texture") {
  TextureRegistry registry;
  const TextureKey key = registry.allocate("a", blank(4, 4), {}), other = registry.allocate("b", blank(1, 1), {});
  registry.upload(key, {blank(1, 1), {}, PixelSize{1, 1}});
  registry.upload(key, {blank(8, 8), {}, {}});
  const TextureDelta delta = registry.take_delta();
  // Of four uploads, the last removes the first image of its key and the patch. The one for the
  // other key stays in front.
  REQUIRE(delta.uploads.size() == 2);
  CHECK(delta.uploads[0].first == other);
  CHECK(size_of(delta.uploads[1].second.image) == PixelSize{8, 8});
  CHECK(registry.record(key)->size == PixelSize{8, 8});

  registry.free(key);
  // The key has been freed, so this upload is ignored.
  registry.upload(key, {blank(8, 8), {}, {}});
  CHECK(registry.take_delta().uploads.empty());
}
