/*
 * Paints without a window and returns the result as a picture, or saves one as PNG. Each Offscreen
 * owns an OpenGL context and a painter, and makes that context current before it uses the painter,
 * since OpenGL calls go to whichever context is current on the thread. repaint() keeps the frame's
 * description, so that paint_again() can reuse it with other items.
 */
#include "glpainter/offscreen.h"

#include <stdexcept>

#include <epoxy/egl.h>
#include <epoxy/gl.h>
#include <png.h>

#include "glpainter/painter.h"

namespace glpainter {
namespace {

// An OpenGL context without a surface, since the painter paints on its own canvas.
class SurfacelessContext {
 public:
  SurfacelessContext() {
    display_ = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    // The API has to be bound before the context is created, because EGL would otherwise create
    // one for OpenGL ES.
    if (!eglInitialize(display_, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
      throw std::runtime_error("offscreen painting: no EGL display");
    // Without a surface type, EGL looks for configurations that support windows. No pbuffer is
    // ever created here.
    constexpr EGLint WANTED[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_NONE};
    constexpr EGLint VERSION[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 3, EGL_NONE};
    EGLConfig config{};
    EGLint found = 0;
    if (eglChooseConfig(display_, WANTED, &config, 1, &found) && found)
      context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, VERSION);
    // Also reached if no configuration was found, since context_ is then still EGL_NO_CONTEXT.
    if (!context_) throw std::runtime_error("offscreen painting: no OpenGL 3.3 context");
    make_current();
  }
  ~SurfacelessContext() {
    // A context that is still current would only be marked for destruction, so it is released
    // first.
    eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(display_, context_);  // the display stays open, since others may use it
  }
  void make_current() const { eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_); }

 private:
  EGLDisplay display_ = EGL_NO_DISPLAY;
  EGLContext context_ = EGL_NO_CONTEXT;
};

}

// The order of the members matters: the painter is destroyed before the context that it was
// created in.
struct OffscreenState {
  SurfacelessContext context;
  std::unique_ptr<Painter> painter;
  PaintedFrame last;
};

Offscreen::Offscreen(const std::filesystem::path& program_folder) : state_(std::make_unique<OffscreenState>()) {
  auto painter = Painter::create(program_folder);
  if (!painter) throw std::runtime_error("offscreen painting: " + painter.error().text);
  state_->painter = std::move(*painter);
}

Offscreen::~Offscreen() {
  // The members are destroyed after this body, so the painter goes while its own context is
  // current, even if another Offscreen was used last.
  state_->context.make_current();
}

drawcore::RgbaImage Offscreen::paint(std::span<const drawcore::ClipPrimitive> items,
                                     const drawcore::TextureDelta& textures, drawcore::PixelSize pixels,
                                     float pixels_per_point, drawcore::Colour background) {
  repaint(items, textures, pixels, pixels_per_point, background);
  return state_->painter->read_picture();
}

drawcore::RgbaImage Offscreen::paint_again(std::span<const drawcore::ClipPrimitive> items,
                                           const drawcore::TextureDelta& textures, std::span<const uint32_t> replaced) {
  state_->context.make_current();
  // Screen size, scale and clear colour stay those of the last repaint, so one has to come first.
  state_->last.items = items;
  state_->painter->paint_again(state_->last, textures, replaced);
  return state_->painter->read_picture();
}

void Offscreen::repaint(std::span<const drawcore::ClipPrimitive> items, const drawcore::TextureDelta& textures,
                        drawcore::PixelSize pixels, float pixels_per_point, drawcore::Colour background) {
  state_->context.make_current();
  const auto [r, g, b, a] = background;
  state_->last = {.screen = pixels,
                  .pixels_per_point = pixels_per_point,
                  .clear_colour = {float(r) / 255, float(g) / 255, float(b) / 255, float(a) / 255},
                  .items = items};
  state_->painter->paint(state_->last, textures);
  // Waits until everything is painted, so that a caller of repaint() alone doesn't return while
  // work is still queued.
  glFinish();
}

void save_png(const drawcore::RgbaImage& image, const std::filesystem::path& path) {
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  png.width = image.width;
  png.height = image.height;
  png.format = PNG_FORMAT_RGBA;
  // The first 0 keeps libpng from converting to 8 bits, the second says that rows follow each
  // other without padding. On failure the reason is in png.message.
  if (!png_image_write_to_file(&png, path.c_str(), 0, image.pixels.data(), 0, nullptr))
    throw std::runtime_error(path.string() + ": " + png.message);
}

}
