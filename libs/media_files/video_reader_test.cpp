#include <doctest/doctest.h>

#include "base/carried.h"
#include "media_files/video_reader.h"

extern "C" const base::CarriedFile carried_demo_animation_0_mp4;

using namespace media_files;

TEST_CASE("a video gives its pictures in order, from any place on") {
  const auto video = open_video(carried_demo_animation_0_mp4.text(), {100, 1000});
  REQUIRE(video);
  REQUIRE((*video)->frame_count);
  uint64_t count = 0;
  std::chrono::microseconds last{-1};
  for (auto frame = (*video)->next(count == 0); frame && *frame; frame = (*video)->next(count == 0)) {
    CHECK((*frame)->picture.width == (count == 0 ? 100 : 0));
    CHECK((*frame)->time > last);
    last = (*frame)->time;
    ++count;
  }
  CHECK(count == (*video)->frame_count);
  REQUIRE((*video)->seek({}));
  CHECK((*(*video)->next())->time.count() == 0);
}

TEST_CASE("what is no video, or names other files, is refused") {
  CHECK_FALSE(open_video("hello", {100, 100}));
  CHECK_FALSE(open_video("#EXTM3U\n#EXTINF:1,\n/etc/passwd\n", {100, 100}));
}
