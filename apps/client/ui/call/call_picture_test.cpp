/*
 * Stages a call with two carried pictures, one as a camera and one as a watched stream, and saves
 * the screen as a picture. It is skipped unless asked for, and takes the path to save to from the
 * PICTURE variable.
 */
#include <doctest/doctest.h>

#include "base/carried.h"
#include "discord/testing/decoration.h"
#include "imaging/decode.h"
#include "media/net_images/decoders.h"
#include "toolkit/images.h"
#include "ui/call/staged_call_test.h"

extern "C" const base::CarriedFile carried_served_camera, carried_served_game;

namespace ui::call {
namespace {

// The files of the test's server.
class ServedFiles : public toolkit::BytesLoader {
 public:
  explicit ServedFiles(const discord::testing::World& world) : world_(world) {}
  std::string_view id() const override { return "served files"; }
  void forget(std::string_view) override {}
  void forget_all() override {}
  size_t byte_size() const override { return 0; }

  // The first file whose path occurs anywhere in the address is served, as a PNG whatever its
  // name. An address without a match is declined.
  toolkit::BytesLoad load(Context&, std::string_view address) override {
    for (const auto& [path, file] : world_.files)
      if (address.contains(path)) return toolkit::Bytes{std::make_shared<std::string>(file), "image/png"};
    return toolkit::NotSupported{};
  }

 private:
  // Held by reference, so files that are put into the world after the loader was added are found
  // as well; the world has to outlive the loader.
  const discord::testing::World& world_;
};

// The pixels are copied into shared memory because the decoded picture ends with this function.
voice::Picture film(const base::CarriedFile& drawing) {
  const imaging::Picture picture = imaging::decode(drawing.text()).value();
  const auto rgba = std::make_shared<uint8_t[]>(picture.rgba.size());
  std::ranges::copy(picture.rgba, rgba.get());
  return {rgba, picture.width, picture.height, 1};
}

}

TEST_CASE_FIXTURE(StagedCall, "call picture: the one in docs/pictures, which tools/pictures makes" * doctest::skip()) {
  toolkit::install_standard_loaders(ana.screen.ctx(), net_images::decoders());
  ana.screen.ctx().add_loader(std::make_shared<ServedFiles>(server.world));
  ana.screen.ctx().set_zoom(2);
  discord::testing::decorate(server.world);
  for (const char* name : {"ana", "ben", "cleo"}) seat(name);
  seat("dan", json::object({{"self_video", true}}));
  seat("eve", json::object({{"self_stream", true}}));
  cameras->pictures[id("dan").value] = film(carried_served_camera);
  enter();
  watch("eve").picture = film(carried_served_game);
  ana.save_picture(std::getenv("PICTURE"));
}

}
