/*
 * Writes made-up files to the cache folder and reads them back as uploads, with 64 pixels as the
 * longest side. One case follows a noisy picture through tighter and tighter byte limits, the
 * other the error texts.
 */
#include <random>

#include <doctest/doctest.h>

#include "base/files.h"
#include "imaging/decode.h"
#include "imaging/encode.h"
#include "local/data_folders.h"
#include "media/image_upload.h"

namespace {

Result<media::ImageUpload> upload(std::string_view file, size_t byte_limit) {
  const auto path = data_folders::cache() / "picked";
  REQUIRE(files::replace(path, file));
  return media::read_image_upload(path, 64, byte_limit);
}

TEST_CASE("image upload: what fits stays as it is; a larger one is shrunk, as a JPEG if need be") {
  // Noise hardly compresses, and the generator's default seed makes it the same in each run.
  imaging::Picture noise(200, 100);
  std::ranges::generate(noise.rgba, std::minstd_rand());
  const std::string png = *imaging::encode_png(noise);

  // At 200 × 100 it exceeds 64 pixels, but the side limit matters only for a conversion.
  CHECK(upload(png, png.size())->bytes == png);
  const auto shrunk = upload(png, 20'000);
  CHECK(shrunk->media_type == "image/png");
  CHECK(imaging::size_of(shrunk->bytes)->height == 32);
  CHECK(upload(png, 4096)->data_address().starts_with("data:image/jpeg;base64,/9j/"));
  CHECK(upload(png, 100).error().text.starts_with("That image is too big"));
}

TEST_CASE("image upload: what can't be used says why") {
  // The six letters suffice to recognise a GIF, so the size is refused before anything is decoded.
  CHECK(upload("GIF89a" + std::string(3000, 'x'), 2048).error().text == "Animated GIFs must be under 2 KB.");
  std::string poster = *imaging::encode_png(imaging::Picture(1, 1));
  poster[18] = poster[22] = 'N';  // 20,000 pixels each way, too many for any client to show
  CHECK(upload(poster, 2048).error().text.contains("pixels is too big"));
  CHECK(upload("words", 2048).error().text.starts_with("That file isn't an image"));
  CHECK(media::read_image_upload("/dev/zero", 64, 2048).error().text.starts_with("Couldn't read the file"));
}

}
