#pragma once

#include <filesystem>
#include <memory>
#include <span>

#include "drawcore/shape.h"

namespace glpainter {

// The real painter without a window or display. Textures are kept from picture to picture.
class Offscreen {
 public:
  explicit Offscreen(
      const std::filesystem::path& program_folder = {});  // throws std::runtime_error where there is no OpenGL
  ~Offscreen();

  drawcore::RgbaImage paint(std::span<const drawcore::ClipPrimitive>, const drawcore::TextureDelta&,
                            drawcore::PixelSize pixels, float pixels_per_point, drawcore::Colour background);

  // With the last picture's size and background; see Painter::paint_again.
  drawcore::RgbaImage paint_again(std::span<const drawcore::ClipPrimitive>, const drawcore::TextureDelta&,
                                  std::span<const uint32_t> replaced);

  // For measuring: like paint(), but without reading the picture back. The painting is finished when this returns.
  void repaint(std::span<const drawcore::ClipPrimitive>, const drawcore::TextureDelta&, drawcore::PixelSize pixels,
               float pixels_per_point, drawcore::Colour background);

 private:
  std::unique_ptr<struct OffscreenState> state_;
};

void save_png(const drawcore::RgbaImage&, const std::filesystem::path&);  // throws std::runtime_error

}
