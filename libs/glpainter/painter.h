#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>

#include "base/result.h"
#include "drawcore/shape.h"
#include "glpainter/pixel_rect.h"

namespace glpainter {

struct PaintedFrame {
  drawcore::PixelSize screen{};
  float pixels_per_point = 1;
  std::array<float, 4> clear_colour{};  // red, green, blue; windows are opaque, so alpha counts for nothing
  std::span<const drawcore::ClipPrimitive> items;
};

// Draws frames through OpenGL. It keeps the last picture and paints only what has changed since. Its OpenGL context
// must be current in every call, and when it is destroyed.
class Painter {
 public:
  // Compiled shader programs are kept in `program_folder` for the next run; empty: they aren't kept.
  static base::Result<std::unique_ptr<Painter>> create(const std::filesystem::path& program_folder);
  ~Painter();

  uint32_t max_texture_side() const;

  // Uploads come before painting, frees after it. False: the picture is the same as before.
  bool paint(const PaintedFrame&, const drawcore::TextureDelta&);
  // Paints the last frame again, of which only these items (in rising order) and the textures have changed. Nothing
  // else is compared.
  bool paint_again(const PaintedFrame&, const drawcore::TextureDelta&, std::span<const uint32_t> replaced);
  void update_textures(const drawcore::TextureDelta&);  // for a frame that nobody will see
  void show();                                          // puts the picture into the window's buffer

  // OpenGL that runs on the processor copies the whole window for every picture. Then write_changes() is cheaper than
  // show(): it gives the window system only what has changed.
  bool is_software() const;
  struct WindowWriter {
    std::function<bool(const PixelRect& to, int dx, int dy)> move;  // false: a part of it wasn't in the window
    std::function<uint32_t*()> room;  // for a strip of pixels in BGRA order, which put() shows next
    size_t most_in_strip = 0;
    std::function<void(int left, int top, int width, int height)> put;
  };
  void write_changes(bool everything, const WindowWriter&);  // of the last painting

  drawcore::RgbaImage read_picture();

 private:
  Painter();
  std::unique_ptr<struct PainterState> state_;
};

}
