#include <charconv>
#include <cmath>

#include "pages.h"
#include "toolkit/context.h"
#include "toolkit/images.h"

namespace gallery {

namespace {

using namespace toolkit;

constexpr std::string_view SCHEME = "gallery://";

uint8_t wave(float at) {
  return uint8_t(127.5f + 100 * std::sin(at));
}

// Soft colours that differ from number to number.
drawcore::RgbaImage make_picture(int number) {
  constexpr uint32_t SIDE = 128;
  drawcore::RgbaImage image{.width = SIDE, .height = SIDE};
  for (uint32_t y = 0; y < SIDE; ++y)
    for (uint32_t x = 0; x < SIDE; ++x) {
      const float u = float(x) / SIDE, v = float(y) / SIDE, shift = float(number) * 1.7f;
      image.pixels.push_back({wave(shift + 3 * u), wave(shift * 2 + 2 * v), wave(shift * 3 + u + v), 255});
    }
  return image;
}

class Pictures : public TextureLoader {
 public:
  std::string_view id() const override { return "gallery pictures"; }
  void forget(std::string_view) override {}
  void forget_all() override {}
  size_t byte_size() const override { return 0; }

  TextureLoad load(Context& ctx, std::string_view uri, drawcore::SamplerOptions, SizeHint) override {
    if (!uri.starts_with(SCHEME)) return NotSupported{};
    int number = 0;
    const std::string_view digits = uri.substr(SCHEME.size());
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (number < 0) return Pending{};
    auto& texture = textures_[size_t(number) % textures_.size()];
    if (!texture) texture = ctx.make_texture(std::string(uri), make_picture(number));
    return Texture{texture.key(), {128, 128}};
  }

 private:
  std::array<drawcore::OwnedTexture, 16> textures_;
};

}

void install_pictures(Context& ctx) {
  ctx.add_loader(std::shared_ptr<TextureLoader>(std::make_shared<Pictures>()));
}

}
