#include <doctest/doctest.h>

#include "media/thumbhash.h"

namespace media {

TEST_CASE("a hash becomes a small blurred picture, with or without its padding") {
  // A sunrise, wider than high.
  const auto picture = picture_from_thumbhash("1QcSHQRnh493V4dIh4eXh1h4kJUI");
  REQUIRE(picture);
  CHECK(picture->width == 23);
  CHECK(picture->height == 32);
  for (const auto& pixel : picture->pixels) CHECK(pixel.a == 255);
  CHECK(picture_from_thumbhash("1QcSHQRnh493V4dIh4eXh1h4kJUI==")->pixels == picture->pixels);

  CHECK_FALSE(picture_from_thumbhash("not a hash!"));
  CHECK_FALSE(picture_from_thumbhash("AAAA"));
  CHECK_FALSE(picture_from_thumbhash("1QcSHQRnhw"));
}

}
